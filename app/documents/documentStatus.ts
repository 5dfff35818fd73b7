import { watch } from 'vue'
import { toAmount, toCents } from '../../model/cents'
import { freezesWith, isOthers } from '../../model/documents/frozen'
import type { Project } from '../../model/documents/project'
import { ProjectStatus as Status } from '../../model/documents/projectStatus'
import { isWork, ProjectType } from '../../model/documents/projectType'
import { allElements } from '../../model/forms/elementTree'
import { ElementType } from '../../model/forms/elementType'
import { canInvoiceWork } from '../client/invoiceWork'
import type { MenuItem } from '../controls/buttons/menuItem'
import { money } from '../controls/display/money'
import { showError } from '../core/dialogs/errors'
import { alert, confirm, confirmDelete, deleteQuestion } from '../core/dialogs/messages'
import { onReady, underWait } from '../core/dialogs/waits'
import { broadcast, hasListener, raise } from '../core/events'
import { statusMeanwhile } from '../core/http/answer'
import { addressParams } from '../core/navigation/addressParams'
import { changeQuery, navigateBack, navigateTo, urlSimplified } from '../core/navigation/navigation'
import { stillHere } from '../core/navigation/screen'
import { question } from '../core/questions'
import { changeAllTheSame } from '../core/records/changeAllTheSame'
import { speak } from '../core/spoken'
import { findText, res, sentence } from '../core/texts/texts'
import type { DocumentEditing } from './documentEditing'
import type { SavedDocument } from './documentRecords'
import { documentTitle } from './documentTitle'
import { goesByItself } from './documentVersions'
import { newInvoiceWanted } from './newInvoiceWanted'
import { isOutdated, projectService } from './projectService'

declare module '../core/events' {
  interface Events {
    /** Told before a job begins or ends: its form notes where that was. */
    'projectstatus': { oldStatus?: Status | null, newStatus: Status }
    /** Makes an invoice of a document and what belongs to it; answers the invoice's id. */
    'show-invoice-maker': {
      projectId?: number, clientId?: number | null, propertyId?: number | null, parentProjectId?: number | null, includeProject?: boolean
      includeWorkLogs?: boolean, includeExpenses?: boolean, includeMileages?: boolean, startDate?: Date, endDate?: Date
      assignee?: number | string, assigneeGroupId?: number
      /** An invoice that takes the lines, in place of a new one. */
      addToProjectId?: number
      answer: (invoiceId?: number) => void
    }
    /** Makes a project of the lines of a document; answers the project's id. */
    'show-project-maker': { parentProjectId: number, answer: (projectId?: number) => void }
  }
}

const { Draft, Todo, InProgress, Done, Blocked, Canceled, Invoiced, ToOrder, Ordered, Delivered } = Status

/** Where each kind of screen leads back to; what stands alone has no project above it. */
const lists: [address: RegExp, list: string, standsAlone?: true][] = [
  [/^\/estimate(-preview)?\//, '/estimates'],
  [/^\/invoice(-preview)?\//, '/invoices'],
  [/^\/(job(-preview)?|material-list)\//, '/jobs'],
  [/^\/project\//, '/projects', true],
  [/^\/lead(-preview)?\//, '/leads', true],
  [/^\/request\//, '/requests'],
]

/** The form of a job notes where its work begins and ends, so it must stand by then. One that can't be loaded holds nobody up. */
const formStands = ({ typeId, design }: Project) => new Promise<void>((stands) => {
  const notesPlace = isWork(typeId)
    && allElements(design).some(({ __type, auto, value }) => __type === ElementType.GPSLocation && auto && !value)
  if (!notesPlace || hasListener('projectstatus')) return stands()
  watch(() => hasListener('projectstatus'), () => stands(), { once: true })
  setTimeout(stands, 8000)
})

/** How a document moves on, is deleted and is left. */
export function documentStatus({ records, saved }: SavedDocument, editing: DocumentEditing, updateEventLog: () => unknown) {
  /** What is frozen by its status takes no more changes: those that were kept back go first. */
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
      Object.assign(project, { status: oldStatus, isFrozen })
      const meanwhile = statusMeanwhile(failure)
      if (meanwhile !== undefined) return goOnFrom(meanwhile, status, isAsked)
      // What follows waits for the next try: a client is thanked for that one, too.
      if (!isOutdated(failure)) {
        return new Promise((done) => showError(failure, { retry: () => storeStatus(status, isAsked).then(done), giveUp: done }))
      }
      broadcast('refresh')
      return showError(failure)
    }
    speak(findText(`STATUS.${status}`)!)
    updateEventLog()
    broadcast('refresh-focused')
    if ((status === Done || status === Invoiced) && !project.parentProjectId) await offerInvoice()
  }

  /** Somebody else has moved the document on: it stays there, unless its user wants to change that, too. */
  async function goOnFrom(now: Status, status: Status, isAsked: boolean) {
    const project = records.project!
    const isOnItsWay = [now, project.status].every((one) => goesByItself.includes(one))
    project.status = now
    broadcast('refresh')
    if (isOnItsWay || (isAsked && now !== Status.Deleted && await changeAllTheSame(now))) await applyStatus(status)
  }

  async function offerInvoice() {
    const { owned, typeId, id, clientId } = records.project!
    if (!owned || typeId === ProjectType.Project || !canInvoiceWork()) return
    const wantsInvoice = await confirm({ caption: res('QV.CONFIRM'), msg: res('QV.JOBTOINVOICE') })
    if (!wantsInvoice) return back()
    if (!await newInvoiceWanted(records.project!)) return
    const invoice = await question('show-invoice-maker', { projectId: Number(id), clientId, includeProject: true })
    if (invoice) navigateTo(`/invoice/${invoice}`)
  }

  let movesOn = false
  async function updateStatus(status: Status, isAsked = true) {
    movesOn = true
    if (status === Done || status === InProgress) {
      await underWait(() => formStands(records.project!))
      broadcast('projectstatus', { oldStatus: records.project!.status, newStatus: status })
      await new Promise<void>((ready) => onReady(ready))
    }
    await applyStatus(status, isAsked).finally(() => { movesOn = false })
  }

  /**
   * The first answer, line or hour begins a job, and nobody asks for it. Not while a new status is on its way: the form then stores the
   * position as an answer.
   */
  async function beginWork() {
    const isWaiting = records.project?.typeId === ProjectType.WorkJob && isAt(Todo)
    if (isWaiting && !movesOn && !editing.isReadOnly()) await updateStatus(InProgress, false)
  }

  /** `quietly`: the client goes on to the payment, and reads there how it ended. */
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

  /** Asks, deletes and leaves, or does what the caller says instead. */
  const deleteProject = (then: () => unknown = back) => editing.beforeChanging(async () => {
    const { id, paidAmount, paidOnCreation } = records.project!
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
