import { isEditable as mayEdit, type AccessRight } from '../../model/accessRights'
import { isPayable } from '../../model/documents/paymentAmounts'
import type { Project } from '../../model/documents/project'
import { isNewProjectId } from '../../model/documents/projectId'
import { ProjectStatus as Status } from '../../model/documents/projectStatus'
import { ProjectType } from '../../model/documents/projectType'
import type { FloatActionItem } from '../controls/buttons/FloatActionButton.vue'
import type { MenuItem } from '../controls/buttons/menuItem'
import { estimateStatusItems } from '../controls/inputs/estimateStatusItems'
import { authPersistence } from '../core/device/authPersistence'
import { askDialog } from '../core/dialogs/dialogs'
import { handleError, showError } from '../core/dialogs/errors'
import { confirm } from '../core/dialogs/messages'
import { underWait } from '../core/dialogs/waits'
import { broadcast, hasListener } from '../core/events'
import { navigateTo } from '../core/navigation/navigation'
import { hasScreen } from '../core/navigation/router'
import { useScreen } from '../core/navigation/screen'
import { shell } from '../core/navigation/shell'
import { question } from '../core/questions'
import { findText, res } from '../core/texts/texts'
import { getUserProfile } from '../core/user/profile'
import { validateLogin } from '../core/user/signedIn'
import { projectBaseController } from '../project/projectBaseController'
import { sendingService } from '../project/sendingService'
import DocumentProperties from './DocumentProperties.vue'
import { templateStyle } from './templateStyle'

declare module '../core/events' {
  interface Events {
    'show-template-builder': { project: Project }
  }
}

const { Draft, Pending, Sent, Viewed, Accepted, Declined, Overdue, Paid, Canceled, Archived } = Status

/** What an estimate and an invoice do otherwise. */
const kinds = {
  estimate: { right: 'estimates', title: 'MENU.ESTIMATE', type: ProjectType.Estimate },
  invoice: { right: 'invoices', title: 'MENU.INVOICE', type: ProjectType.Invoice },
} as const
export type MoneyDocument = keyof typeof kinds

/** The screen of an estimate or an invoice, for the business that owns it and for the client who opens its link. */
export function moneyDocumentController(kind: MoneyDocument) {
  const { right, title, type } = kinds[kind]
  const isInvoice = kind === 'invoice'
  const style = templateStyle()
  const view = projectBaseController({
    baseUrl: `/${kind}`, applyTemplateStyle: style.applyTemplateStyle,
    loadFlags: { client: true, showroom: true, eventLog: true, invoice: isInvoice, waitImages: shell.fullScreen },
  })
  const { base } = view
  const back = useScreen({ titleLong: () => [res(title), view.project?.name].filter(Boolean).join(' '), back: () => { base.back() } })

  const project = () => view.project ?? {} as Project
  const hasRight = (section: AccessRight | null | undefined) => mayEdit(section, project(), authPersistence.getUserId())
  const isTeam = () => !!project().owned || !!project().ownedSameTeam
  /** The business sees its own document; everybody else reads it as the client does. */
  const isOwnerView = () => !!project().ownedSameTeam && !shell.preview
  const is = (...statuses: Status[]) => statuses.includes(project().status!)
  const isShown = () => base.loaded && !project().isDeleted
  const canEditAgain = () => !!project().isFrozen && !project().isDeleted && hasRight(getUserProfile()[right])
  const showsEdit = () => isShown() && !shell.preview && is(Pending, Sent, Viewed)

  const checkSignature = (newStatus?: Status) => base.confirmSignatureIfMissing(project(), { newStatus })
  const print = async () => { if (await checkSignature()) broadcast('print-project') }
  const pdf = async () => { if (await checkSignature()) broadcast('upload-pdf') }
  const canSend = () => !!project().id && !project().isTemplate && !project().isDeleted && hasListener('show-share')
  const send = (more: object = {}) => validateLogin(async () => {
    if (!await checkSignature()) return
    await base.ensureStored()
    await base.beforeChanging(() => {
      broadcast('show-share', { project: project(), client: view.client, business: view.showroom, showEmail: true, ...more })
    })
  })
  const edit = () => { base.enableEdition(() => {}) }

  /** What is made of a document is made of what was sent. */
  const freezeAnd = (next: () => unknown) => base.beforeChanging(async () => {
    if (!isTeam()) return
    try {
      await underWait(() => sendingService.freeze(project()))
      await base.updateEventLog()
      await next()
    } catch (failure) {
      showError(failure)
    }
  })
  const createJob = () => freezeAnd(base.createJob)
  const canCreateJob = () => hasListener('new-job') && hasRight(getUserProfile().jobs)

  const sources = () => (view.paymentSourceProjects ?? []).filter(({ typeId }) => typeId === ProjectType.Estimate)
  async function createInvoice() {
    const existing = sources().findLast(({ invoiceProjectId }) => invoiceProjectId)?.invoiceProjectId
    let makesNew = true
    if (existing) {
      // Putting the question away does neither.
      const choice = await new Promise<'new' | 'open' | undefined>((answer) => {
        confirm({
          caption: res('QV.CONFIRM'), msg: res('BD.CREATEINVOICECONF'), yes2Text: 'BD.CREATENEWONE', yes2: () => answer('new'),
          yesText: 'BD.OPENEXISTING', yes: () => answer('open'), noText: 'QV.CANCEL',
        }).then(() => answer(undefined))
      })
      if (choice === 'open') return navigateTo(`/invoice/${existing}`)
      makesNew = choice === 'new'
    }
    if (makesNew) await freezeAnd(base.createInvoice)
  }

  async function makeProject() {
    const made = await question('show-project-maker', { parentProjectId: Number(project().id) })
    if (made) navigateTo(`/project/props/${made}`)
  }

  const openPayments = (query?: Record<string, string>) => base.beforeChanging(() => navigateTo(`/${kind}/payments/${project().id}`, query))

  // ---- Status ----

  async function accept() {
    const isSigned = isOwnerView() || !project().signRequired || project().signClient?.scrubId
    // Whoever signs accepts by it.
    if (isSigned) await base.acceptEstimate()
    else await checkSignature(Accepted)
  }
  const decline = () => base.updateStatus(Declined)

  async function changeEstimate(status: Status) {
    if (is(Accepted) && status !== Accepted && !await confirm({
      caption: res('QV.CONFIRM'), msg: res('BD.ACCEPTEDCONF'), yesText: 'BD.CHANGE', noText: 'QV.CANCEL',
    })) return
    if (!await checkSignature(status)) return
    if (status === Draft && project().isFrozen) return edit()
    if (status === Accepted) return accept()
    await base.updateStatus(status)
    if (status === Archived && is(Archived)) back()
  }

  const invoiceRules: [Status, (() => boolean)?][] = [
    [Draft], [Pending, () => is(Pending, Paid, Overdue)], [Sent, () => is(Sent, Paid, Overdue)], [Viewed, () => is(Viewed, Overdue, Paid)],
    [Declined, () => is(Paid, Overdue)], [Overdue, () => true], [Paid], [Canceled],
  ]
  function changeInvoice(status: Status) {
    if (status === Draft && project().isFrozen) return edit()
    // What is still open is paid first.
    if (status === Paid && !base.isFullyPaid()) return openPayments({ tab: 'payment' })
    base.updateStatus(status)
  }
  const statusItems: MenuItem[] = isInvoice
    ? invoiceRules.map(([status, isDisabled]) => ({
      label: findText(`STATUS.${status}`), selected: () => is(status), callback: () => changeInvoice(status), disabled: () => isDisabled?.() ?? false,
    }))
    : estimateStatusItems(() => project().status, changeEstimate)

  // ---- Menus ----

  const entry = (label: string, callback: () => unknown, disabled?: () => boolean, visible?: () => boolean): MenuItem =>
    ({ label, callback: () => { callback() }, disabled, visible })
  const line: MenuItem = {}
  const deleted = () => !!project().isDeleted
  const canMove = () => hasRight(getUserProfile()[right]) && hasRight(getUserProfile().projects)
  const has = (event: string) => () => hasListener(event)

  const more: MenuItem[] = [
    entry(res('QV.PERMALINK'), base.permalink, () => base.isShareDisabled(view.project), has('show-share')),
    entry(res('QV.DOWNLOADPDF'), base.pdf),
    line,
    ...isInvoice ? [] : [entry(res('PROJECT.MAKER'), makeProject,
      () => !project().id, () => hasListener('show-project-maker') && hasRight(getUserProfile().projects))],
    line,
    entry(res('QV.CREATEJOB'), createJob, () => deleted() || (isInvoice && !isTeam()), canCreateJob),
    isInvoice
      ? entry(res('QV.CREATEESTIMATE'), () => base.createEstimate(), () => deleted() || !isTeam(), () => hasRight(getUserProfile().estimates))
      : entry(res('QV.CREATEINVOICE'), createInvoice, deleted, () => hasRight(getUserProfile().invoices)),
    entry(res('BD.TEMPLATEBUILDER'), () => broadcast('show-template-builder', { project: project() }), deleted,
      () => hasListener('show-template-builder') && hasRight(getUserProfile()[right])),
    line,
    entry(res('QV.TEMPLATESELECTOR'), base.showTemplateSelector, () => !view.project || !!project().isFrozen, has('show-template-selector')),
    entry(res('QV.SYNCWQB'), base.sync),
    line,
    entry(res('JOB.MOVEOUTPRJ'), base.moveOutFromProject, () => !canMove(), () => !!project().parentProjectId),
    entry(res('JOB.MOVETOPRJ'), base.moveToProject, () => !canMove(), () => !project().parentProjectId && hasListener('select-project')),
    line,
    entry(res('QV.ENABLEEDITION'), edit, () => !canEditAgain()),
    entry(res('QV.COPY'), base.copyProject, () => !isTeam() || !hasRight(getUserProfile()[right])),
    entry(res('QV.DELETE'), () => base.deleteProject(), () => !view.project || deleted() || !hasRight(getUserProfile()[right])),
  ]

  const action = (label: string, click: () => unknown, visible?: () => boolean): FloatActionItem =>
    ({ label, click: () => { click() }, visible })
  const floating: FloatActionItem[] = [
    action(res('QV.ENABLEEDITION'), edit, canEditAgain),
    action(res('QV.CREATEJOB'), createJob, () => !deleted() && isTeam() && canCreateJob()),
    action(res('QV.PRINT'), print, base.isPrintAllowed),
    action(res('QV.DOWNLOADPDF'), pdf),
    isInvoice
      ? action(res('QV.TAKEPAYMENT'), () => openPayments({ tab: 'payment', paymentType: 'stripe' }), () => !project().isTemplate && canPay())
      : action(res('QV.CREATEINVOICE'), createInvoice, () => hasRight(getUserProfile().invoices)),
    action(res('QV.SENDTOCLIENT'), () => send(), canSend),
    ...isInvoice ? [action(res('BD.SENDREMINDER'), () => send({ reminder: true }), isOverdue)] : [],
  ]
  function canPay() {
    return !!project().id && !isNewProjectId(project().id) && !deleted() && hasScreen(`/${kind}/payments/1`)
  }
  function isOverdue() {
    return isInvoice && !!project().isFrozen && is(Overdue) && canSend()
  }

  // ---- What stands on the page ----

  /** The client's page asks for the deposit until something is paid. */
  const asksDeposit = () => shell.preview && !!project().requestDeposit && !project().paidAmount

  async function jumpToProperties() {
    if (shell.preview || !base.isEditable() || !isOwnerView()) return
    await base.enableEdition(async () => {
      await askDialog(DocumentProperties, { title: res(title), props: { view, isInvoice } })
    })
  }
  function jumpToImages() {
    if (base.isEditable() && !shell.preview && !project().images?.length) base.showProjectImageSelector()
  }

  return {
    kind, type, isInvoice, view, base, style, back, statusItems, more, floating,
    isOwnerView, isShown, showsEdit, canSend, canPay, isOverdue, send, print, pdf, edit, accept, decline, createInvoice, createJob,
    canCreateJob, openPayments,
    jumpToProperties, jumpToImages,
    /** An estimate that nobody has made an invoice of. */
    showsInvoice: () => !isInvoice && isShown() && isOwnerView() && !!project().isFrozen
      && sources().some(({ invoiceProjectId }) => !invoiceProjectId) && hasRight(getUserProfile().invoices),
    /** What the client owes, and paying it. */
    showsPayment: () => isShown() && shell.preview && isPayable(project()) && (isInvoice || !!project().requestDeposit)
      && !!(project().stripeAllowed || project().paypalAllowed),
    isDraft: () => isShown() && !shell.preview && is(Draft),
    asksPayment: () => asksDeposit() && base.showPayment(),
    /** Whoever pays the deposit accepts by it. */
    canAccept: () => !is(Accepted) && (!!project().owned || is(Sent, Viewed, Pending)) && !(asksDeposit() && base.offersPaypal()),
    canDecline: () => !is(Declined) && !project().paidAmount && (!!project().owned || is(Sent, Viewed)),
    save: () => base.saveProject().catch(handleError),
  }
}
export type MoneyDocumentView = ReturnType<typeof moneyDocumentController>
