import { showDialog } from '../core/dialogs/dialogs'
import DebugLog from './DebugLog.vue'

/** The requests that the phone's native part has noted. For who looks for faults, so its few words are English. */
export const showDebugScreen = () => showDialog(DebugLog, { title: 'Debug Screen', closeLabel: 'QV.CLOSE', wide: true })
