/** Status of a document, one list for estimates, invoices, jobs and all others. Its label is the text STATUS.<number>. */
export enum ProjectStatus {
  All = -1, Draft = 0, Sent = 1, Accepted = 2, Declined = 3, Canceled = 4, Invoiced = 5, Overdue = 6, Archived = 7, Paid = 8,
  Deleted = 9, Todo = 10, InProgress = 11, Done = 12, Viewed = 13, Failed = 14, DepositPaid = 15, Scheduled = 17, Refunded = 18,
  BidRequested = 19, Bidding = 20, Bidded = 21, BidLimitReached = 22, Blocked = 23, Pending = 24, Unpaid = 25, ToOrder = 26,
  Ordered = 27, Delivered = 28,
}
