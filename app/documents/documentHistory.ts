import { onScopeDispose, ref } from 'vue'
import { isNewProject } from '../../model/documents/projectId'
import { authPersistence } from '../core/device/authPersistence'
import { on } from '../core/events'
import { isSignedIn } from '../core/user/signedIn'
import type { DocumentRecords } from './documentRecords'
import { keyOf, projectService, type DocumentEvent } from './projectService'

declare module '../core/events' {
  interface Events { 'update-event-log': void }
}

/** Loads the history of a document, and again every five minutes, since others may sign or pay the document. */
export function documentHistory(records: DocumentRecords, isShown = false) {
  const showHistory = ref(!authPersistence.getValue('HideHistory'))

  async function updateEventLog() {
    const { project } = records
    if (!isShown || !project?.id || isNewProject(project) || !isSignedIn()) return
    // A background request: if it fails, the history shown so far stays.
    const log = await projectService.getEventLog(keyOf(project)).catch(() => undefined)
    if (log && project === records.project) records.eventLog = log
    return log
  }

  if (isShown) {
    const timer = setInterval(async () => { if (!await updateEventLog()) clearInterval(timer) }, 300_000)
    onScopeDispose(() => clearInterval(timer))
  }
  on('update-event-log', updateEventLog)

  const sentTo = (log?: DocumentEvent[]) => log?.find(({ eventType }) => eventType === 1001)?.value ?? undefined

  return {
    showHistory, updateEventLog,
    /** Suggests an email address for a document without a client: the last one used for it, or for the estimate it was made from. */
    async lastAddress() {
      const { eventLog } = records
      const source = eventLog?.find(({ eventType }) => eventType === 1009)?.value
      return sentTo(eventLog) ?? (source ? sentTo(await projectService.getEventLog(source).catch(() => [])) : undefined)
    },
    toggleShowHistory() {
      showHistory.value = !showHistory.value
      authPersistence.setValue('HideHistory', !showHistory.value)
    },
  }
}
export type DocumentHistory = ReturnType<typeof documentHistory>
