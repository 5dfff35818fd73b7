import { pageState } from '../pageState'

type Id = number | string | null | undefined

/** The client and the document that the page is about. Their screens set them and clear them when they are left. */
export const appContext = pageState(() => ({ activeClientId: undefined as Id, activeProjectId: undefined as Id }))
