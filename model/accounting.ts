import { TeamRole } from './accessRights'

/** Which documents go to accounting: the named ones, those that it doesn't have yet, or all of them once more. */
export enum QuickBooksSyncMode { Specified = 0, Incremental = 1, ForceAll = 2 }

/** Who may link a business to its accounting. */
export const canLinkAccounting = (role?: TeamRole | null) =>
  role != null && [TeamRole.Owner, TeamRole.Admin, TeamRole.Accountant].includes(role)
