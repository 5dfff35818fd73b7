import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { isEditable, isVisible } from '../../model/accessRights'
import { firstOfTheYear, lastOfTheYear, tryDate } from '../../model/dates/dates'
import { formatDate } from '../../model/dates/dateText'
import { noCategory } from '../../model/transactions'
import { analyticsService } from '../core/device/analytics'
import { broadcast, hasListener } from '../core/events'
import { perBusiness } from '../core/http/pageBusiness'
import { backHome } from '../core/navigation/navigation'
import { useScreen } from '../core/navigation/screen'
import { remembered } from '../core/records/remembered'
import { res, type TextKey } from '../core/texts/texts'
import { businessPeriod } from '../core/user/businessDates'
import { getUserProfile } from '../core/user/profile'
import { memberFilter } from '../team/memberMenu'
import { categoryService } from './expenseService'

type Tab = 'expenses' | 'incomes' | 'transactions'
const confirmed = [['', 'VALID.ALL'], ['true', 'VALID.VALIDATED'], ['false', 'VALID.NONVALIDATED']] as const

function shownTabs() {
  const { expenses, incomes } = getUserProfile()
  return {
    ...isVisible(expenses) && { expenses: 'MENU.EXPENSES' }, ...isVisible(incomes) && { incomes: 'MENU.INCOMES' }, transactions: 'QV.FILTER',
  } as Record<Tab, TextKey>
}

/** Controller of the screen for expenses and incomes: a tab for each, and one with both that can be searched and filtered. */
export function expensesController() {
  const tabs = computed(shownTabs)
  const names = () => Object.keys(tabs.value) as Tab[]
  const tab = remembered<Tab>('ExpenseTab', names()[0], names())
  watch(names, (shown) => { if (!shown.includes(tab.value)) tab.value = shown[0] })
  useScreen({ title: 'TRANSACTIONS.TITLE', back: backHome })

  const search = ref('')
  // A search always covers both expenses and incomes, in the last tab.
  watch(search, (text) => { if (text) tab.value = 'transactions' })
  watch(tab, (name) => {
    if (name !== 'transactions') search.value = ''
    analyticsService.sendEvent('expenses-tab', name)
  })

  const [first, last] = ['start', 'end'].map((end) => remembered<string>(`transactions-filter-${end}-date`, ''))
  const period = reactive({
    start: tryDate(first.value, firstOfTheYear(new Date())), end: tryDate(last.value, lastOfTheYear(new Date())),
  })
  // The period is stored only after a change by the user: otherwise the default stays the current year. Stored as days without a time:
  // midnight in one time zone is another day in others.
  watch(period, ({ start, end }) => { [first.value, last.value] = [start, end].map((date) => formatDate(date, 'yyyy/MM/dd', 'en')) })
  const validated = remembered<string>('transactions-filter-validated', '', confirmed.map(([value]) => value))
  const category = remembered<number>(perBusiness('transactions-filter-category'), 0)
  const categories = shallowRef<{ id: number, name: string }[]>([])
  const categoryItems = () => [{ id: 0, name: res('CAT.ALL') }, { id: noCategory, name: res('CAT.NO') }, ...categories.value]
  // A remembered category that isn't offered would filter without being visible.
  categoryService.getCategories().then((found) => { categories.value = found }, () => {}).then(() => {
    if (!categoryItems().some(({ id }) => id === category.value)) category.value = 0
  })

  const members = memberFilter('expense')

  const kind = () => (tab.value === 'incomes' ? 'income' : 'expense')
  const mayCreate = () => {
    const { expenses, invoices, incomes } = getUserProfile()
    return (tab.value === 'incomes' ? [invoices, incomes] : [expenses]).every((right) => isEditable(right))
  }

  return reactive({
    tab, tabs, search, period, members,
    filters: () => ({
      ...members.query(),
      filterValidated: validated.value, categoryId: category.value || undefined,
      ...businessPeriod(period.start, period.end),
    }),
    validated: () => ({
      isChosen: !!validated.value, name: res(confirmed.find(([value]) => value === validated.value)![1]),
      items: confirmed.map(([value, label]) => ({
        label: res(label), selected: () => validated.value === value, callback: () => { validated.value = value },
      })),
    }),
    category: () => ({
      isChosen: !!category.value, name: categoryItems().find(({ id }) => id === category.value)?.name ?? res('CAT.ALL'),
      items: categoryItems().map(({ id, name }) => ({
        label: name, selected: () => category.value === id, callback: () => { category.value = id },
      })),
    }),
    createText: (): TextKey => (tab.value === 'incomes' ? 'TRANSACTIONS.NEW' : 'EXPENSES.NEW'),
    canCreate: () => mayCreate() && hasListener(`new-${kind()}`),
    create: () => broadcast(`new-${kind()}`),
  })
}
