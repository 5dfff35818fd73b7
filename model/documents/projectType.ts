/** Type of a document. All types are stored as the same record, `Project`. */
export enum ProjectType {
  Estimate = 0, Invoice = 1, WorkJob = 2, Project = 3, MaterialList = 4, HelpQuestion = 10, HelpAnswer = 11, Form = 20,
  BidRequest = 40, HiddenBidRequest = 41, Lead = 50, BidResponse = 51,
}

/** Returns whether the document is a job, or a list of materials for jobs. */
export const isWork = (type?: number | null) => type === ProjectType.WorkJob || type === ProjectType.MaterialList

/** Returns whether the document is an estimate, or a bid that answers a request. Both can be accepted and then billed. */
export const isOffer = (type?: number | null) => type === ProjectType.Estimate || type === ProjectType.BidResponse

/** Returns whether the document is a question or an answer in the public forum. */
export const isPost = (type?: number | null) => type === ProjectType.HelpQuestion || type === ProjectType.HelpAnswer
