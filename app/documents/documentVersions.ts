import { isEditable as mayEdit } from '../../model/accessRights'
import { isFrozen } from '../../model/documents/frozen'
import type { Project } from '../../model/documents/project'
import { sectionOf } from '../../model/documents/projectRight'
import { ProjectStatus as Status } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import type { ShoppingItem } from '../../model/documents/shoppingItem'
import { authPersistence } from '../core/device/authPersistence'
import { showError } from '../core/dialogs/errors'
import { alert, confirm, readyForQuestion } from '../core/dialogs/messages'
import { underWait } from '../core/dialogs/waits'
import { broadcast } from '../core/events'
import { statusMeanwhile } from '../core/http/response'
import { confirmOverwrite } from '../core/records/confirmOverwrite'
import { res } from '../core/texts/texts'
import { getUserProfile } from '../core/user/profile'
import { loadedDocument, type SavedDocument } from './documentRecords'
import type { DocumentPlace } from './documentPlace'
import { countStored } from './pendingWrites'
import { projectService } from './projectService'
import { shoppingListService } from './lines/shoppingListService'

/** Statuses that a sent document gets without a decision of the business or the client. */
export const automaticStatuses: unknown[] = [Status.Pending, Status.Sent, Status.Failed, Status.Viewed, Status.Unpaid, Status.Overdue]
/**
 * Returns whether to go on editing after the status has changed meanwhile. Asks the user, unless the new status is one of
 * automaticStatuses.
 */
export const confirmNewStatus = async (now: Status) => automaticStatuses.includes(now) || await confirmOverwrite(now)

/** Requests the next version of a frozen document. The server refuses it if the status is no longer `seenStatus`. */
export function requestVersion(project: Project, seenStatus = project.status) {
  const { id, isTask, ownedSameTeam, isTemplate, isReplaced } = project
  // The server keeps the content that it has: a colleague may have changed it since this page was loaded.
  const content = ownedSameTeam && !isTemplate && !isReplaced ? { id } : project
  return projectService.newProject({ ...content, status: isTask ? Status.InProgress : seenStatus }, { seenStatus })
}

/**
 * Finds a line again after its document was made editable. The next version keeps the ids of its lines, and colleagues may have added some.
 * Any other copy is a new document, which has new lines in the same order.
 */
export function sameLine(line: ShoppingItem, before: Pick<Project, 'id' | 'items'>, now: Project) {
  const isSame = ({ id }: ShoppingItem) => id === line.id
  return (now.id === before.id ? now.items!.find(isSame) : now.items![before.items!.findIndex(isSame)]) ?? line
}

const copying = ({ isInvoice }: Project) => res(isInvoice ? 'INVOICE.COPYING' : 'ESTIMATE.COPYING')

/** Makes documents editable: a draft is changed in place, a sent document gets a next version. */
export function documentVersions({ records, saved }: SavedDocument, place: DocumentPlace, updateEventLog: () => unknown) {
  /** Returns whether the user may not change the document, whatever its status; also true when it is deleted. */
  function isReadOnly() {
    const { project } = records
    if (!project || project.isDeleted) return true
    const section = sectionOf(project.typeId)
    return !!section && !mayEdit(getUserProfile()[section], project, authPersistence.getUserId())
  }
  const isEditable = () => !!records.project && !isFrozen(records.project) && !isReadOnly()
  const isDraft = () => !records.project || records.project.status === Status.Draft
  const isClientReadOnly = () => !isDraft() || !isEditable()

  /** Replaces a frozen document by its next version, which keeps the id. The sent version stays readable by its link. */
  async function makeVersion(project: Project) {
    project.isCloningSharedToOwned = true
    try {
      const version = await underWait(() => requestVersion(project), { message: copying(project), minimumDelaySec: 1 })
      // If another tab was faster, this is the version that it made. Changes of this tab stay unsaved and go out with the next save.
      saved.take({ ...version, tax: version.tax ?? {}, shareId: version.shareId, frozenClientId: null, signClient: null })
      records.frozenClient = records.client
      place.updateProjectIdInUrl()
      updateEventLog()
      return true
    } finally {
      project.isCloningSharedToOwned = false
    }
  }

  /** Makes the next version. If the status has changed since the page was loaded, the user is asked first: the client may have accepted. */
  const makeVersionOrAsk = (project: Project): Promise<boolean> => makeVersion(project).catch(async (failure) => {
    const now = statusMeanwhile(failure)
    // Resolves only after the user has tried again or given up: without a next version, what was typed is undone.
    if (now === undefined) {
      return new Promise<boolean>((done) =>
        showError(failure, { retry: () => done(makeVersionOrAsk(project)), giveUp: () => done(false) }))
    }
    saved.take({ status: now })
    if (await confirmNewStatus(now)) return makeVersionOrAsk(project)
    broadcast('refresh')
    return false
  })

  /** Asks whether to edit a sent document. `isLate`: somebody else has sent or finished it while the user was typing. */
  function confirmEdit({ status }: Project, isLate: boolean) {
    if (isLate && status && !automaticStatuses.includes(status)) return confirmOverwrite(status, 'STATUS', res('BD.ELSELOST'))
    if (!isLate && status === Status.Pending) return true
    const msg = isLate ? `${res('BD.SENTMEANWHILE')} ${res('QV.ENABLEEDITIONALERT')} ${res('BD.ELSELOST')}` : res('QV.ENABLEEDITIONALERT')
    return confirm({ caption: res('QV.CONFIRM'), msg, yesText: 'QV.EDIT', noText: 'QV.CANCEL' })
  }

  async function canChange(isLate: boolean) {
    const { project } = records
    if (!project) return false
    if (!isFrozen(project)) return true
    // A request for bids can't be edited after sending: others answer what they have read.
    if (project.typeId === ProjectType.BidRequest) {
      if (isLate) alert({ caption: res('ERROR.CAPTION'), msg: res('BD.SENTMEANWHILE') })
      return false
    }
    return await confirmEdit(project, isLate) && makeVersionOrAsk(project)
  }

  let pending: Promise<boolean> | undefined
  /** Lets all changes wait for the same question and the same next version. */
  const decideOnce = (decide: () => Promise<boolean>) => (pending ??= decide().finally(() => { pending = undefined }))

  /** Makes the document editable, then runs `edit`. Resolves to whether `edit` has run. */
  async function enableEdition(edit: (project: Project) => unknown) {
    const isAllowed = await decideOnce(() => canChange(false))
    if (isAllowed) await edit(records.project!)
    return isAllowed
  }

  /** Loads the document as it is stored, with the changes of colleagues. */
  async function readAnew(): Promise<void> {
    const stored = countStored()
    const project = await shoppingListService.getShoppingItems(place.getActiveProjectId()!)
    // Something was saved while this request was running, so its answer is outdated.
    if (countStored() !== stored) return readAnew()
    saved.take(loadedDocument(project))
    updateEventLog()
  }

  /**
   * Called when a change was refused because another tab or a colleague has sent the document. Asks the user, and resolves to true if the
   * same change can now be saved in the next version, whose lines have the same ids. Otherwise, unsaved changes are undone.
   */
  const goOnInNextVersion = () => decideOnce(async () => {
    // Before reading: a sent document has no fields in which the user could go on typing.
    await readyForQuestion()
    await readAnew()
    if (await canChange(true)) return true
    saved.undo()
    // Taxes and forms with unsaved changes were not taken over the first time.
    await readAnew()
    return false
  })

  return { isEditable, isDraft, isClientReadOnly, isReadOnly, enableEdition, goOnInNextVersion, readAnew }
}
