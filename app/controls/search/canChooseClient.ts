import { isVisible } from '../../../model/accessRights'
import { hasListener } from '../../core/events'
import { getUserProfile } from '../../core/user/profile'

/** Whether `question('select-client')` gets an answer: the user may see the clients of the business. */
export const canChooseClient = () => isVisible(getUserProfile().clients) && hasListener('select-client')
