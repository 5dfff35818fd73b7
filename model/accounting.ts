import { TeamRole } from './accessRights'

/** Which documents are sent to the accounting software: the given ones, those not sent yet, or all of them again. */
export enum QuickBooksSyncMode { Specified = 0, Incremental = 1, ForceAll = 2 }

/** Returns whether a member with this role may connect the business to its accounting software. */
export const canLinkAccounting = (role?: TeamRole | null) =>
  role != null && [TeamRole.Owner, TeamRole.Admin, TeamRole.Accountant].includes(role)
