import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { isVisible } from '../../model/accessRights'
import { firstOfTheYear, lastOfTheYear, tryDate } from '../../model/dates/dates'
import { formatDate } from '../../model/dates/dateText'
import { invoiceChart, type InvoiceChart } from '../../model/reports/invoiceChart'
import type { BalanceReportAccount, ReportKind, ReportLine, SimpleReport } from '../../model/reports/reports'
import type { Section } from '../../model/user'
import { clientService } from '../client/clientService'
import { showError } from '../core/dialogs/errors'
import { underWait } from '../core/dialogs/waits'
import { on } from '../core/events'
import { perBusiness } from '../core/http/pageBusiness'
import { getMessageFromRes } from '../core/http/serverErrorText'
import { addressParams } from '../core/navigation/addressParams'
import { backHome, updateUrl } from '../core/navigation/navigation'
import { useScreen } from '../core/navigation/screen'
import { question } from '../core/questions'
import { newestOnly } from '../core/records/newestOnly'
import { remembered } from '../core/records/remembered'
import type { TextKey } from '../core/texts/texts'
import { getUserProfile } from '../core/user/profile'
import { projectService } from '../documents/projectService'
import { memberFilter } from '../team/memberMenu'
import type { Assigned } from '../team/teamMembers'
import { accountService } from '../transactions/accountService'
import { reportsService, type ReportFilter } from './reportsService'

const reportTabs = {
  graph: 'REPORTS.GRAPH', transactions: 'REPORTS.OPS', detailed: 'REPORTS.DETAILED', client: 'REPORTS.CLIENT', income: 'REPORTS.INCOME',
  expense: 'REPORTS.EXPENSE', timesheet: 'REPORTS.TIMESHEET', mileage: 'REPORTS.MILEAGE', estimate: 'REPORTS.ESTIMATE', balance: 'REPORTS.BALANCE',
} satisfies Record<string, TextKey>
export type ReportTab = keyof typeof reportTabs

/**
 * Rights needed for some tabs: the chart shows invoices, and the client report names clients. Without access to accounts, the server
 * refuses the balance report.
 */
const sections: Partial<Record<ReportTab, Section>> = { graph: 'invoices', client: 'clients', balance: 'accounts' }
const shownTabs = () => Object.fromEntries(Object.entries(reportTabs)
  .filter(([name]) => isVisible(getUserProfile()[sections[name as ReportTab]!]))) as Record<ReportTab, TextKey>

/** Data of a tab; each tab fills only its own fields. */
interface Answer {
  chart?: InvoiceChart
  simple?: SimpleReport
  operations?: ReportLine[]
  lines?: ReportLine[]
  accounts?: BalanceReportAccount[]
}

/** A filter by one record, which is remembered for the next visit. If the record can't be loaded, the filter is cleared. */
function filter(key: string, load: (id: number) => Promise<string | null | undefined>) {
  const id = remembered<number>(perBusiness(key), 0)
  const name = ref('')
  const state = reactive({
    id, name,
    choose(choice?: { id?: unknown, name?: string | null }) {
      id.value = Number(choice?.id) || 0
      name.value = choice?.name ?? ''
    },
  })
  const ready = id.value ? load(id.value).then((found) => { name.value = found ?? '' }, () => state.choose()) : Promise.resolve()
  return { state, ready }
}

/** Loads the code of a dialog. Returns nothing if that fails, which is shown. */
const fetched = <Module>(load: () => Promise<Module>) => underWait(load).catch((failure: unknown) => void showError(failure))

/** Controller of the reports: ten tabs with a period and other filters. */
export function reportsController() {
  useScreen({ title: 'MENU.REPORTS', back: backHome })

  const tabs = computed(shownTabs)
  const names = () => Object.keys(tabs.value) as ReportTab[]
  const tab = remembered<ReportTab>('ReportsTab', names()[0], names())
  const { tab: asked } = addressParams()
  if (names().includes(asked as ReportTab)) tab.value = asked as ReportTab
  watch(names, (shown) => { if (!shown.includes(tab.value)) tab.value = shown[0] })

  const now = new Date()
  const [first, last] = [remembered<string>('ReportStartDate', ''), remembered<string>('ReportEndDate', '')]
  const period = reactive({ start: tryDate(first.value, firstOfTheYear(now)), end: tryDate(last.value, lastOfTheYear(now)) })
  const year = ref(now.getFullYear())

  const filters = {
    account: filter('ReportAccountId', async (id) => (await accountService.getAccounts()).find((account) => account.id === id)!.name),
    project: filter('ReportProjectId', async (id) => {
      const { name, clientId } = await projectService.getProject(id)
      return name || (clientId ? (await clientService.getClient(clientId)).name : '')
    }),
    client: filter('ReportClientId', async (id) => (await clientService.getClient(id)).name),
    property: filter('ReportPropertyId', async (id) => (await clientService.getClient(id)).addressLine1),
  }
  const [account, project, client, property] =
    [filters.account, filters.project, filters.client, filters.property].map(({ state }) => state)

  const choice = {
    assignee: remembered<string>(perBusiness('ReportAssignee'), ''), assigneeGroupId: remembered<number>(perBusiness('ReportAssigneeGroupId'), 0),
  }
  const members = memberFilter('report', reactive(choice) as Assigned)

  const chosenFilters = (): ReportFilter => ({
    assignee: members.record.assignee || null, assigneeGroupId: members.record.assigneeGroupId || null,
    accountId: account.id || null, projectId: project.id || null, clientId: client.id || null,
    propertyId: (client.id && property.id) || null,
  })
  const query = (): ReportFilter => ({ startDate: period.start.toISOString(), endDate: period.end.toISOString(), ...chosenFilters() })

  const answer = shallowRef<Answer>()
  const failure = ref('')
  const ask = newestOnly()

  async function answerOf(name: ReportTab): Promise<Answer> {
    if (name === 'graph') {
      const start = new Date(year.value, 0, 1)
      const { accountId: _, ...around } = chosenFilters()
      const months = { startDate: start.toISOString(), endDate: lastOfTheYear(start).toISOString() }
      return { chart: invoiceChart(await reportsService.getReport({ ...months, ...around }), new Date()) }
    }
    if (name === 'transactions') {
      const [simple, operations] = await Promise.all([reportsService.getSimpleReport(query()), reportsService.getOperations(query())])
      return { simple, operations }
    }
    const { startDate, endDate } = query()
    if (name === 'balance') return { accounts: await reportsService.getBalanceReport({ startDate, endDate }) }
    const showsAccount = name === 'detailed' && account.id
    const [lines, accounts] = await Promise.all([
      reportsService.getLines(name, query()),
      showsAccount ? reportsService.getBalanceReport({ startDate, endDate, accountId: account.id }) : undefined,
    ])
    return { lines, accounts }
  }

  /** Loads the current tab. The old figures disappear at once, because they belong to another period or filter. */
  async function load() {
    const isNewest = ask()
    answer.value = undefined
    failure.value = ''
    try {
      const found = await answerOf(tab.value)
      if (isNewest()) answer.value = found
    } catch (error) {
      if (isNewest()) failure.value = getMessageFromRes(error)
    }
  }
  for (const event of ['refresh', 'back-online', 'timesheet/changed'] as const) on(event, load)
  Promise.all(Object.values(filters).map(({ ready }) => ready)).then(() => {
    load()
    watch(() => [tab.value, year.value, JSON.stringify(query())], load)
  })

  watch(tab, (name) => updateUrl(`/reports/${name}`))
  watch(period, ({ start, end }) => {
    // Stored as days without a time: midnight in one time zone is another day in others.
    const day = (date: Date) => formatDate(date, 'yyyy/MM/dd', 'en')
    first.value = day(start)
    last.value = day(end)
  })

  const move = (steps: number) => names()[names().indexOf(tab.value) + steps]
  return reactive({
    tab, tabs, period, year, answer, failure, load, members, account, project, client, property,
    years: Array.from({ length: now.getFullYear() - 2015 }, (_, index) => 2016 + index),
    previous: () => move(-1), next: () => move(1),

    async selectAccount() {
      const dialog = await fetched(() => import('../transactions/selectAccount'))
      const chosen = await dialog?.selectAccount()
      if (chosen) account.choose(chosen)
    },
    async selectProject() {
      const choice = await question('select-project', { project: { id: project.id }, showClear: true })
      if (choice) project.choose({ id: choice.project.id, name: choice.project.name || choice.project.clientName })
    },
    async selectClient() {
      const choice = await question('select-client', {
        client: client.id ? { id: client.id } : undefined, property: property.id ? { id: property.id } : undefined,
        defaultTab: 'find-client', readOnly: true,
      })
      if (!choice) return
      client.choose(choice.client)
      property.choose({ id: choice.property?.id, name: choice.property?.addressLine1 })
    },
    async selectProperty() {
      const dialog = await fetched(() => import('../client/clientDialogs'))
      const chosen = await dialog?.selectProperty({ parentClientId: client.id, property: property.id ? { id: property.id } : undefined })
      if (chosen) property.choose({ id: chosen.id, name: chosen.addressLine1 })
    },

    /** Downloads the report of the current tab, with its filters. */
    async download() {
      const kind = tab.value === 'transactions' ? 'transaction' : tab.value as ReportKind
      try {
        await underWait(() => reportsService.exportCsv(kind, query()))
      } catch (error) {
        showError(error)
      }
    },
  })
}
