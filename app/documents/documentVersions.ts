import { isEditable as mayEdit } from '../../model/accessRights'
import { isFrozen } from '../../model/documents/frozen'
import type { Project } from '../../model/documents/project'
import { ProjectStatus as Status } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import type { ShoppingItem } from '../../model/documents/shoppingItem'
import { authPersistence } from '../core/device/authPersistence'
import { showError } from '../core/dialogs/errors'
import { confirm } from '../core/dialogs/messages'
import { underWait } from '../core/dialogs/waits'
import { broadcast } from '../core/events'
import { statusMeanwhile } from '../core/http/answer'
import { changeAllTheSame } from '../core/records/changeAllTheSame'
import { res } from '../core/texts/texts'
import { getUserProfile } from '../core/user/profile'
import { loadedDocument, type SavedDocument } from './documentRecords'
import { sectionOf, type DocumentPlace } from './documentPlace'
import { isOutdated, projectService } from './projectService'
import { shoppingListService } from './lines/shoppingListService'

/** What becomes of a document that was sent without anybody's doing. */
export const goesByItself: unknown[] = [Status.Pending, Status.Sent, Status.Failed, Status.Viewed, Status.Unpaid, Status.Overdue]
/** For a next version that was refused, since the document has another status by now: whether its writer goes on from that one. */
export const goesOnFrom = async (now: Status) => goesByItself.includes(now) || await changeAllTheSame(now)

const copying = ({ isInvoice }: Project) => res(isInvoice ? 'INVOICE.COPYING' : 'ESTIMATE.COPYING')

/** Whether a document may change: in place, or as the next version of one that was sent. */
export function documentVersions({ records, saved }: SavedDocument, place: DocumentPlace, updateEventLog: () => unknown) {
  /** By the rights of the user, whatever the document's state. */
  function isReadOnly() {
    const { project } = records
    if (!project || project.isDeleted) return true
    const section = sectionOf[project.typeId as keyof typeof sectionOf]
    return !!section && !mayEdit(getUserProfile()[section], project, authPersistence.getUserId())
  }
  const isEditable = () => !!records.project && !isFrozen(records.project) && !isReadOnly()
  const isDraft = () => !records.project || records.project.status === Status.Draft
  const isClientReadOnly = () => !isDraft() || !isEditable()

  let copy: Promise<boolean> | undefined

  /** The next version takes the place of a frozen document and goes on under its id; the sent one stays readable by its link. */
  async function makeVersion(project: Project) {
    project.isCloningSharedToOwned = true
    const { status: seenStatus } = project
    const status = project.isTask ? Status.InProgress : seenStatus
    try {
      const version = await underWait(() => projectService.newProject({ ...project, status }, { seenStatus }),
        { message: copying(project), minimumDelaySec: 1 })
      // When another tab was quicker, the answer is its version; the changes of this tab stay unsaved and go out with the next save.
      saved.take({ ...version, tax: version.tax ?? {}, shareId: version.shareId, frozenClientId: null, signClient: null })
      records.frozenClient = records.client
      place.updateProjectIdInUrl()
      updateEventLog()
      return true
    } finally {
      project.isCloningSharedToOwned = false
    }
  }

  /** The client may have accepted since this page was read: nobody takes that back without having read so. */
  const versionOf = (project: Project): Promise<boolean> => makeVersion(project).catch(async (failure) => {
    const now = statusMeanwhile(failure)
    if (now === undefined) {
      showError(failure)
      return false
    }
    saved.take({ status: now })
    if (await goesOnFrom(now)) return versionOf(project)
    broadcast('refresh')
    return false
  })

  /** `isLate`: others have sent or finished it while its user wrote. */
  function isWanted({ status }: Project, isLate: boolean) {
    if (isLate && status && !goesByItself.includes(status)) return changeAllTheSame(status)
    if (!isLate && status === Status.Pending) return true
    const msg = isLate ? `${res('BD.SENTMEANWHILE')} ${res('QV.ENABLEEDITIONALERT')}` : res('QV.ENABLEEDITIONALERT')
    return confirm({ caption: res('QV.CONFIRM'), msg, yesText: 'QV.EDIT', noText: 'QV.CANCEL' })
  }

  async function canChange(isLate = false) {
    const { project } = records
    if (!project) return false
    if (copy) return copy
    if (!isFrozen(project)) return true
    // What was asked of others stays as they read it.
    if (project.typeId === ProjectType.BidRequest || !await isWanted(project, isLate)) return false
    copy = versionOf(project).finally(() => { copy = undefined })
    return copy
  }

  /** Makes the document editable, then edits it. Answers whether it did. */
  async function enableEdition(edit: (project: Project) => unknown, cancel?: () => void) {
    const isAllowed = await canChange()
    if (isAllowed) await edit(records.project!)
    else cancel?.()
    return isAllowed
  }

  async function readAnew() {
    const project = await shoppingListService.getShoppingItems(place.getActiveProjectId()!)
    saved.take(loadedDocument(project))
    updateEventLog()
  }

  /**
   * For a change that was refused because another tab or a colleague has sent the document: it may go into the next version, whose
   * lines stand in the same places. Answers false for any other failure.
   */
  async function changeNextVersion(failure: unknown, change: (line?: ShoppingItem) => unknown, lineId?: ShoppingItem['id']) {
    if (!isOutdated(failure)) return false
    try {
      await readAnew()
      const index = records.project!.items!.findIndex(({ id }) => id === lineId)
      if (await canChange(true)) await change(records.project!.items![index])
      else saved.undo()
    } catch (failure) {
      showError(failure)
    }
    return true
  }

  return { isEditable, isDraft, isClientReadOnly, isReadOnly, enableEdition, changeNextVersion }
}
