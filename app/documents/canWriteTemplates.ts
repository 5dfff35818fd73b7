import { isEditable } from '../../model/accessRights'
import { getUserProfile } from '../core/user/profile'

/** The catalogue finds a template by its item: whoever writes one needs both rights. */
export const canWriteTemplates = () => isEditable(getUserProfile().forms) && isEditable(getUserProfile().items)
