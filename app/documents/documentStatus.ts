import { watch } from 'vue'
import { toAmount, toCents } from '../../model/cents'
import { freezesWith, isOthers } from '../../model/documents/frozen'
import type { Project } from '../../model/documents/project'
import { ProjectStatus as Status } from '../../model/documents/projectStatus'
import { isWork, ProjectType } from '../../model/documents/projectType'
import { allElements } from '../../model/forms/elementTree'
import { ElementType } from '../../model/forms/elementType'
import type { MenuItem } from '../controls/buttons/menuItem'
import { money } from '../controls/display/money'
import { showError } from '../core/dialogs/errors'
import { alert, confirmDelete, deleteQuestion } from '../core/dialogs/messages'
import { onReady, underWait } from '../core/dialogs/waits'
import { broadcast, hasListener, raise } from '../core/events'
import { statusMeanwhile } from '../core/http/response'
import { addressParams } from '../core/navigation/addressParams'
import { changeQuery, navigateBack, navigateTo, urlSimplified } from '../core/navigation/navigation'
import { stillHere } from '../core/navigation/screen'
import { confirmOverwrite } from '../core/records/confirmOverwrite'
import { announce } from '../core/announce'
import { findText, res, sentence } from '../core/texts/texts'
import type { DocumentEditing } from './documentEditing'
import type { SavedDocument } from './documentRecords'
import { documentTitle } from './documentTitle'
import { automaticStatuses, confirmNewStatus } from './documentVersions'
import { isOutdated, projectService } from './projectService'

declare module '../core/events' {
  interface Events {
    /** Sent before a job begins or ends, so that its form can record the position of the device. */
    'projectstatus': { oldStatus?: Status | null, newStatus: Status }
    /** Makes an invoice from a document and its hours, expenses and mileages; answers the id of the invoice. */
    'show-invoice-maker': {
      projectId?: number, clientId?: number | null, propertyId?: number | null, parentProjectId?: number | null, includeProject?: boolean
      includeWorkLogs?: boolean, includeExpenses?: boolean, includeMileages?: boolean, startDate?: Date, endDate?: Date
      assignee?: number | string, assigneeGroupId?: number
      /** Id of an existing invoice that gets the lines; without it, a new invoice is made. */
      addToProjectId?: number
      /** The user saw no invoice for the work of `projectId`. */
      isFirst?: boolean
      answer: (invoiceId?: number) => void
    }
    /** Makes a project from the lines of a document; answers the id of the project. */
    'show-project-maker': { parentProjectId: number, answer: (projectId?: number) => void }
  }
}

const { Draft, Todo, InProgress, Done, Blocked, Canceled, Invoiced, ToOrder, Ordered, Delivered } = Status

/** The list to which "back" leads from each kind of screen. `standsAlone`: these documents don't go back to a parent project. */
const lists: [address: RegExp, list: string, standsAlone?: true][] = [
  [/^\/estimate(-preview)?\//, '/estimates'],
  [/^\/invoice(-preview)?\//, '/invoices'],
  [/^\/(job(-preview)?|material-list)\//, '/jobs'],
  [/^\/project\//, '/projects', true],
  [/^\/lead(-preview)?\//, '/leads', true],
  [/^\/request\//, '/requests'],
]

/** Waits, at most 8 seconds, until the form of a job is loaded: it records the position where work begins and ends. */
const formLoaded = ({ typeId, design }: Project) => new Promise<void>((done) => {
  const notesPlace = isWork(typeId)
    && allElements(design).some(({ __type, auto, value }) => __type === ElementType.GPSLocation && auto && !value)
  if (!notesPlace || hasListener('projectstatus')) return done()
  watch(() => hasListener('projectstatus'), () => done(), { once: true })
  setTimeout(done, 8000)
})

/** Changes the status of a document, deletes it, and leads back to its list. */
export function documentStatus({ records, saved }: SavedDocument, editing: DocumentEditing, updateEventLog: () => unknown) {
  /** Sets a new status. If that freezes the document, all pending changes are saved first. */
  const applyStatus = async (status: Status, isAsked = true): Promise<void> => (freezesWith(status, records.project!)
    ? editing.whenStored(() => storeStatus(status, isAsked))
    : storeStatus(status, isAsked))

  async function storeStatus(status: Status, isAsked: boolean): Promise<void> {
    const project = records.project!
    const { status: oldStatus, isFrozen } = project
    project.status = status
    if (freezesWith(status, project)) project.isFrozen = true
    try {
      await saved.save(['status'])
    } catch (failure) {
      // If the response was lost, the next load tells whether the new status was stored.
      saved.undo(['status'])
      Object.assign(project, { status: oldStatus, isFrozen })
      const meanwhile = statusMeanwhile(failure)
      if (meanwhile !== undefined) return goOnFrom(meanwhile, status, isAsked)
      // Resolves only after the user has tried again or given up, because callers then continue, for example by thanking the client.
      if (!isOutdated(failure)) {
        return new Promise((done) => showError(failure, { retry: () => storeStatus(status, isAsked).then(done), giveUp: done }))
      }
      broadcast('refresh')
      return showError(failure)
    }
    announce(findText(`STATUS.${status}`)!)
    updateEventLog()
    broadcast('refresh-focused')
    if ((status === Done || status === Invoiced) && !project.parentProjectId && project.owned && project.typeId !== ProjectType.Project) {
      // This module is loaded with all documents, except for clients, who don't need it.
      await import('./newInvoiceWanted').then(({ offerInvoice }) => offerInvoice(project, back), showError)
    }
  }

  /** Called when somebody else has changed the status meanwhile. Keeps their status, unless the user still wants to set the new one. */
  async function goOnFrom(now: Status, status: Status, isAsked: boolean) {
    const project = records.project!
    const isOnItsWay = [now, project.status].every((one) => automaticStatuses.includes(one))
    project.status = now
    broadcast('refresh')
    if (isOnItsWay || (isAsked && now !== Status.Deleted && await confirmOverwrite(now))) await applyStatus(status)
  }

  let movesOn = false
  async function updateStatus(status: Status, isAsked = true) {
    movesOn = true
    if (status === Done || status === InProgress) {
      await underWait(() => formLoaded(records.project!))
      broadcast('projectstatus', { oldStatus: records.project!.status, newStatus: status })
      await new Promise<void>((ready) => onReady(ready))
    }
    await applyStatus(status, isAsked).finally(() => { movesOn = false })
  }

  /**
   * Sets a job to "in progress" with its first answer, line or work log, without asking. Not while another status change is running: its
   * form then saves the position as an answer.
   */
  async function beginWork() {
    const isWaiting = records.project?.typeId === ProjectType.WorkJob && isAt(Todo)
    if (isWaiting && !movesOn && !editing.isReadOnly()) await updateStatus(InProgress, false)
  }

  /** Accepts an estimate. `quietly` shows no thanks, because the client goes on to the payment and reads the result there. */
  async function acceptEstimate({ quietly = false } = {}) {
    await applyStatus(Status.Accepted)
    if (!quietly && records.project!.status === Status.Accepted && isOthers(records.project!)) {
      await alert({ caption: res('FORM.THANKYOU'), msg: res('PROJECT.ACCEPTEDMSG') })
    }
  }

  const isAt = (status: Status) => records.project?.status === status
  const isClosed = (status: Status) =>
    !records.project || isAt(status) || (!records.project.owned && [Done, Invoiced, Delivered, Canceled].some(isAt))
  const isOnlyAt = (status: Status) => !records.project || isAt(status)
  const items = (statuses: Status[], own: { [status in Status]?: (status: Status) => boolean }): MenuItem[] => statuses.map((status) => ({
    label: findText(`STATUS.${status}`),
    selected: () => isAt(status),
    callback: () => updateStatus(status),
    disabled: () => (own[status] ?? isClosed)(status),
  }))

  /** Asks the user, deletes the document, then runs `then`; by default that leaves the screen. */
  const deleteProject = (then: () => unknown = back) => editing.beforeChanging(async () => {
    const seen = records.project!.status
    try {
      // A colleague may have sent the document, and the client may have paid it.
      await underWait(editing.readAnew)
    } catch (failure) {
      return showError(failure)
    }
    const { id, status, paidAmount, paidOnCreation } = records.project!
    if (status !== seen && !await confirmNewStatus(status!)) return
    const paid = toAmount(toCents(paidAmount) - toCents(paidOnCreation))
    const confirmMsg = deleteQuestion(documentTitle(records.project!) || res('NO.NAMES')) + (paid ? `<br><br>${sentence('PROJECT.DELETEPAID', money(paid))}` : '')
    if (!await confirmDelete({ confirmMsg })) return
    await underWait(() => projectService.deleteProject(id!)).then(() => {
      saved.forgetChanges()
      return then()
    }, showError)
  })

  const isHere = stillHere()
  async function back() {
    if (!isHere()) return
    const address = urlSimplified()
    const parentId = addressParams().parentprojectid ?? records.project?.parentProjectId
    changeQuery('parentprojectid', null, false)
    setTimeout(() => raise('trigger-app-review'))
    const [, list, standsAlone] = lists.find(([form]) => form.test(address)) ?? []
    if (!list) return void (addressParams().returnUrl && navigateBack())
    const parent = parentId && !standsAlone ? await projectService.getProjectItem(parentId).catch(() => undefined) : undefined
    const isMoney = /^\/(estimate|invoice)/.test(address)
    if (isHere()) navigateTo(parent?.id ? `/project/${isMoney ? 'manage' : 'backlog'}/${parent.id}` : list)
  }

  return {
    updateStatus, beginWork, acceptEstimate, deleteProject, back,
    jobStatusItems: items([Draft, Todo, InProgress, Done, Blocked, Canceled, Invoiced], { [Done]: isOnlyAt }),
    materialListStatusItems: items([Draft, ToOrder, Ordered, Delivered, Blocked, Canceled],
      { [Delivered]: (status) => isOnlyAt(status) || isAt(Canceled) }),
    projectStatusItems: items([Todo, InProgress, Invoiced, Done, Blocked], { [Invoiced]: isOnlyAt, [Done]: isOnlyAt, [Blocked]: isOnlyAt }),
  }
}
export type DocumentStatus = ReturnType<typeof documentStatus>
