/** What a member of a business may see and change in one section. A section without a value counts as `UserOnly`. */
export enum AccessRight { UserOnly = 0, MyTeam = 1, Hidden = 2, ViewAll = 3, ReadOnly = 4 }

export enum TeamRole { Employee = 0, Owner = 1, Client = 2, Accountant = 3, Sales = 4, Helper = 5, Admin = 6 }

type Right = AccessRight | null | undefined
const isAbsent = (right: Right) => right === null || right === undefined

export const isVisible = (right: Right) => isAbsent(right) || right !== AccessRight.Hidden

/** Returns whether the user may change a record; ViewAll allows their own and those without an owner. */
export function isEditable(right: Right, record?: { userId?: unknown } | null, userId?: unknown) {
  if (right === AccessRight.ViewAll) return !record?.userId || String(record.userId) === String(userId)
  return isAbsent(right) || right === AccessRight.UserOnly || right === AccessRight.MyTeam
}

export const isUserOnly = (right: Right) => isAbsent(right) || right === AccessRight.UserOnly
export const isMyTeam = (right: Right) => right === AccessRight.MyTeam
