import { isEditable } from '../../model/accessRights'
import { getUserProfile } from '../core/user/profile'

/** Returns whether the user may write templates. Each template is also an item of the catalogue, so both rights are needed. */
export const canWriteTemplates = () => isEditable(getUserProfile().forms) && isEditable(getUserProfile().items)
