import { isEditable as mayEdit, type AccessRight } from '../../model/accessRights'
import { isFrozen as isFrozenProject } from '../../model/documents/frozen'
import type { Project } from '../../model/documents/project'
import { ProjectStatus as Status } from '../../model/documents/projectStatus'
import type { FloatActionItem } from '../controls/buttons/FloatActionButton.vue'
import type { MenuItem } from '../controls/buttons/menuItem'
import { authPersistence } from '../core/device/authPersistence'
import { confirm } from '../core/dialogs/messages'
import { broadcast, hasListener, on } from '../core/events'
import { navigateTo } from '../core/navigation/navigation'
import { useScreen } from '../core/navigation/screen'
import { shell } from '../core/navigation/shell'
import { question } from '../core/questions'
import { findText, res, type TextKey } from '../core/texts/texts'
import { getUserProfile } from '../core/user/profile'
import { validateLogin } from '../core/user/signedIn'
import { projectBaseController } from '../project/projectBaseController'

const { Draft, Todo, InProgress, Done, Invoiced, ToOrder, Ordered, Delivered } = Status

/** What a job and a list of materials do otherwise. */
const kinds = {
  job: { baseUrl: '/job', title: 'MENU.JOB', heading: 'PROJECT.WORKORDER', ready: Todo, isDraft: (status: Status) => status < Todo },
  materialList: {
    baseUrl: '/material-list', title: 'MENU.MATERIALLIST', heading: 'PROJECT.MATERIALLIST', ready: ToOrder,
    isDraft: (status: Status) => status === Draft,
  },
} satisfies Record<string, { baseUrl: string, title: TextKey, heading: TextKey, ready: Status, isDraft: (status: Status) => boolean }>
export type TaskKind = keyof typeof kinds

/** The screen of work to do: a job, or the materials to order for one. */
export function taskController(kind: TaskKind) {
  const { baseUrl, title, heading, ready, isDraft: isDraftStatus } = kinds[kind]
  const isJob = kind === 'job'
  const view = projectBaseController({
    baseUrl, loadFlags: { client: true, showroom: true, eventLog: true, waitImages: shell.fullScreen },
  })
  const { base } = view

  const project = () => view.project ?? {} as Project
  const hasRight = (section: AccessRight | null | undefined) => mayEdit(section, project(), authPersistence.getUserId())
  const rights = () => getUserProfile()
  const is = (...statuses: Status[]) => statuses.includes(project().status!)
  const deleted = () => !!project().isDeleted
  const isTeam = () => !!project().owned || !!project().ownedSameTeam
  const isShown = () => base.loaded && !deleted()
  const isOwnerView = () => !!project().ownedSameTeam && !shell.preview

  const isDraft = () => !view.project || isDraftStatus(project().status ?? Draft)
  const isFrozen = () => !!view.project && isFrozenProject(project())
  const isReadOnly = () => !view.project || !!project().isFrozen || is(Done) || !isTeam() || (isJob && base.isReadOnly())
  /** Name, client and description are settled once the work is handed out; lines and answers go on. */
  const isOpen = () => !shell.preview && isDraft() && !isFrozen() && !isReadOnly()
  const isEditable = () => !shell.preview && !isReadOnly() && !isFrozen()

  // ---- Status ----

  let leaves = false
  function back() {
    leaves = true
    return base.back()
  }

  async function moveTo(status: Status) {
    await base.updateStatus(status)
    return is(status)
  }

  /** Hands the work out. Answers whether the screen may go on: a refused change keeps it. */
  async function makeReady() {
    const isAsked = base.loaded && is(Draft) && (!isJob || hasRight(rights().jobs))
    return !isAsked || moveTo(ready)
  }

  async function finalize() {
    const wasDraft = is(Draft)
    if (await makeReady() && isJob && wasDraft) await back()
  }

  useScreen({
    title,
    back: () => { base.back() },
    async beforeLeave() {
      const isLeftBehind = isShown() && is(Draft) && !project().parentProjectId && (!isJob || hasRight(rights().jobs))
      if (leaves || !isLeftBehind) return true
      // Putting the question away leaves the draft as it is.
      const finalizes = await confirm({
        caption: res('QV.CONFIRM'), msg: res('JOB.CHANGECONFIRM'), yesText: 'JOB.FINALIZE', noText: 'BD.IGNORE',
      })
      return !finalizes || makeReady()
    },
  })

  /** The first answer begins the work. The position that goes with a new status is one, too: that status waits for it. */
  const formChange = () => base.enableEdition(async () => {
    await base.projectChanged()
    if (is(Todo) && !base.movesOn()) await base.updateStatus(InProgress)
  })
  on('change-projectstatus', ({ status }) => {
    if (status === InProgress || status === Done) base.updateStatus(status)
  })

  // ---- What is made of it, and who gets it ----

  async function invoiceMaker() {
    const { id, parentProjectId, clientId, propertyId } = project()
    if (!id) return
    const around = isJob ? { parentProjectId, clientId, propertyId } : {}
    const invoice = await question('show-invoice-maker', { projectId: Number(id), includeProject: true, ...around })
    if (invoice && await makeReady()) leaveFor(`/invoice/${invoice}`)
  }
  function leaveFor(address: string) {
    leaves = true
    navigateTo(address)
  }
  async function projectMaker() {
    const made = await question('show-project-maker', { parentProjectId: Number(project().id) })
    if (made) leaveFor(`/project/props/${made}`)
  }

  const email = () => validateLogin(() => base.beforeChanging(() => {
    broadcast('show-share', {
      project: project(), client: view.client, business: view.showroom, showEmail: true,
      // Who receives the job sees it as work to do. A message goes out all the same when that can't be stored.
      beforeSend: (send) => { (is(Draft) ? moveTo(ready) : Promise.resolve()).finally(send) },
    })
  }))
  const canSend = () => !project().isTemplate && !deleted() && hasListener('show-share')
  const pdf = () => broadcast('upload-pdf')
  const print = () => broadcast('print-project')

  async function moveToProject() {
    leaves = true
    leaves = await base.moveToProject()
  }

  // ---- Menus ----

  const makesInvoices = () => hasListener('show-invoice-maker') && hasRight(rights().invoices)
  const canMove = () => hasRight(rights().jobs) && hasRight(rights().projects)
  const entry = (label: string, callback: () => unknown, disabled?: () => boolean, visible?: () => boolean): MenuItem =>
    ({ label, callback: () => { callback() }, disabled, visible })
  const line: MenuItem = {}
  const edit = () => base.updateStatus(Draft)

  /** The head has no room for these on a phone. */
  const onPhone = (label: string, callback: () => unknown, visible?: () => boolean): MenuItem =>
    ({ ...entry(label, callback, undefined, visible), getClass: () => ({ narrow: true }) })

  const more: MenuItem[] = [
    onPhone(res('QV.SEND'), email, canSend),
    onPhone(res('QV.PRINT'), print, base.isPrintAllowed),
    onPhone(res('QV.DOWNLOADPDF'), pdf),
    entry(res('INVOICE.MAKER'), invoiceMaker, () => !view.project || (!isJob && !!project().isFrozen), makesInvoices),
    ...isJob ? [entry(res('PROJECT.MAKER'), projectMaker, () => !view.project,
      () => hasListener('show-project-maker') && hasRight(rights().projects))] : [],
    line,
    entry(res('QV.CREATEESTIMATE'), () => base.createEstimate(), deleted, () => hasListener('new-estimate') && hasRight(rights().estimates)),
    entry(res('BD.TEMPLATEBUILDER'), () => broadcast('show-template-builder', { project: project() }), deleted,
      () => hasListener('show-template-builder') && hasRight(rights().jobs)),
    line,
    ...isJob ? [
      entry(res('JOB.MOVEOUTPRJ'), base.moveOutFromProject, () => !canMove(), () => !!project().parentProjectId),
      entry(res('JOB.MOVETOPRJ'), moveToProject, () => !canMove(), () => !project().parentProjectId && hasListener('select-project')),
      line,
    ] : [],
    entry(res('QV.ENABLEEDITION'), edit, () => deleted() || !hasRight(rights().jobs)),
    entry(res('QV.COPY'), base.copyProject, () => !isTeam() || (isJob && !hasRight(rights().jobs))),
    entry(res('QV.DELETE'), () => base.deleteProject(back), () => !view.project || deleted() || !hasRight(rights().jobs)),
  ]

  const action = (label: string, click: () => unknown, visible?: () => boolean): FloatActionItem =>
    ({ label, section: 'client', click: () => { click() }, visible })
  const canMoveOn = () => isShown() && !project().isTemplate
  const canBegin = () => canMoveOn() && !is(Draft, InProgress, Done, Invoiced)
  const floating: FloatActionItem[] = [
    action(res('QV.ENABLEEDITION'), edit, () => !!project().owned && !isDraft() && !deleted() && hasRight(rights().jobs)),
    action(res('INVOICE.MAKER'), invoiceMaker, () => makesInvoices() && !deleted()),
    action(res('QV.PRINT'), print, base.isPrintAllowed),
    action(res('QV.DOWNLOADPDF'), pdf),
    action(res('QV.SEND'), email, canSend),
    action(res('JOB.FINALIZE'), async () => { if (await moveTo(ready)) await back() },
      () => canMoveOn() && is(Draft) && (!isJob || hasRight(rights().jobs))),
    action(res('STATUS.11'), () => base.updateStatus(InProgress), canBegin),
    action(res('STATUS.12'), () => base.updateStatus(Done), () => canMoveOn() && is(InProgress)),
  ]

  let isMoving = false
  const step = (text: string, act: () => unknown, isDone = false) => ({
    text, isDone,
    /** The button shows the next step at once: the second press of a double one is not meant for it. */
    async run({ detail }: MouseEvent) {
      if (isMoving || detail > 1) return
      isMoving = true
      try {
        await act()
      } finally {
        isMoving = false
      }
    },
  })
  const stepTo = (status: Status) =>
    step(findText(`STATUS.${status}`)!, () => base.updateStatus(status), status === Done || status === Delivered)
  /** The one step that comes next, at hand while one works. */
  function nextStep() {
    if (!canMoveOn() || shell.preview) return undefined
    if (is(Draft)) return hasRight(rights().jobs) ? step(res('JOB.FINALIZE'), finalize) : undefined
    if (isFrozen() && makesInvoices()) return step(res('INVOICE.MAKER'), invoiceMaker)
    if (base.isReadOnly()) return undefined
    if (is(InProgress)) return stepTo(Done)
    if (is(ToOrder)) return stepTo(Ordered)
    if (is(Ordered)) return stepTo(Delivered)
    return isJob && is(Todo) ? stepTo(InProgress) : undefined
  }

  return {
    isJob, heading, view, base, more, floating, nextStep, pdf, print, email, canSend, formChange,
    statusItems: isJob ? base.jobStatusItems : base.materialListStatusItems,
    isShown, isOwnerView, isOpen, isFrozen, isReadOnly, isEditable,
    showItemList: () => base.loaded && (is(Draft) || !!project().items?.length),
    jumpToClient: () => { if (isOpen() && isTeam()) base.showclientSelector() },
    editDescription: () => { if (isOpen()) base.editDescription() },
    jumpToImages: () => { if (!project().images?.length && isEditable()) base.showProjectImageSelector() },
  }
}
