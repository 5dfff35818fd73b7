import { pageState } from '../pageState'

type Id = number | string | null | undefined

/** Ids of the client and the document on the current screen. The screen sets them, and clears them when it is left. */
export const appContext = pageState(() => ({ activeClientId: undefined as Id, activeProjectId: undefined as Id }))
