import { ItemAccess } from './productItem'

const accessRights = [
  { id: ItemAccess.User, name: 'ITEMS.ACCESSUSER' },
  { id: ItemAccess.Team, name: 'ITEMS.ACCESSTEAM' },
  { id: ItemAccess.Public, name: 'ITEMS.ACCESSPUBLIC' },
] as const

export const itemConstants = {
  /** The choices for who may see an item. */
  accessRights,
  getAccessRightsNonPublic: () => accessRights.filter(({ id }) => id !== ItemAccess.Public),
  /** The catalogue product whose variants are form templates. */
  __productQuarrowCalc: 1205,
  /** Extension of the files to which templates are exported. */
  bildoraTemplateExt: '.bdtemplate',
}
