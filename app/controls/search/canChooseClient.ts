import { isVisible } from '../../../model/accessRights'
import { hasListener } from '../../core/events'
import { getUserProfile } from '../../core/user/profile'

/** Returns whether the user can choose a client: they may see clients, and a feature listens to the question `select-client`. */
export const canChooseClient = () => isVisible(getUserProfile().clients) && hasListener('select-client')
