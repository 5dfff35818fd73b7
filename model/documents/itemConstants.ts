import { ItemAccess } from './productItem'

const accessRights = [
  { id: ItemAccess.User, name: 'ITEMS.ACCESSUSER' },
  { id: ItemAccess.Team, name: 'ITEMS.ACCESSTEAM' },
  { id: ItemAccess.Public, name: 'ITEMS.ACCESSPUBLIC' },
] as const

export const itemConstants = {
  /** Who may see an item. */
  accessRights,
  getAccessRightsNonPublic: () => accessRights.filter(({ id }) => id !== ItemAccess.Public),
  /** The product whose variants are templates. */
  __productQuarrowCalc: 1205,
  /** Of the file that holds a template's design. */
  bildoraTemplateExt: '.bdtemplate',
}
