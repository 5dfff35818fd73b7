import { showDialog } from '../core/dialogs/dialogs'
import DebugLog from './DebugLog.vue'

/** Shows the requests that the native part of the phone app has logged. Only for developers, so the texts are not translated. */
export const showDebugScreen = () => showDialog(DebugLog, { title: 'Debug Screen', closeLabel: 'QV.CLOSE', wide: true })
