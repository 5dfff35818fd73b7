/** The ids of documents that the server does not know yet. */
export const newEstimate = 'new-estimate'
export const newInvoice = 'new-invoice'

type Id = string | number | null | undefined

export const isNewProjectId = (id: Id) => id === newEstimate || id === newInvoice
export const isNewProject = (project: { id?: Id }) => isNewProjectId(project.id)

/** Returns the id for requests: the share id of a shared document also works for readers from outside. */
export const getProjectId = ({ id, isShared, shareId }: { id?: Id, isShared?: boolean | null, shareId?: Id }) =>
  (isShared && shareId ? shareId : id)
