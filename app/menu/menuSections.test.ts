import { beforeEach, expect, test, vi } from 'vitest'
import { AccessRight } from '../../model/accessRights'
import type { UserProfile } from '../../model/user'
import { setUserProfile } from '../core/user/profile'
import { router } from '../core/navigation/router'
import { menuSections, phoneSections } from './menuSections'
import { phoneActions, updatePhoneActions } from './phoneActions'

const withoutScreen = new Set<string>()
vi.mock('../core/navigation/router', async (original) => ({ ...await original(), hasScreen: (url: string) => !withoutScreen.has(url) }))

const { Hidden } = AccessRight
const names = (sections: { entries: { name: string }[] }[]) => sections.map(({ entries }) => entries.map(({ name }) => name).join(' '))
const hide = (...rights: (keyof UserProfile)[]) => setUserProfile(Object.fromEntries(rights.map((right) => [right, Hidden])))

beforeEach(() => {
  setUserProfile(null)
  withoutScreen.clear()
})

test('the menu shows only entries that have a screen and that the user may see', () => {
  expect(names(menuSections())).toEqual([
    'home showroom', 'clients estimates invoices products', 'focus agenda jobs projects',
    'timesheet mileages transactions reports', 'find forms leads requests', 'settings help',
  ])
  hide('clients', 'dashboard', 'agenda', 'jobs')
  withoutScreen.add('/projects').add('/find')
  expect(names(menuSections())).toEqual([
    'home', 'estimates invoices products', 'timesheet mileages transactions reports', 'forms leads requests', 'settings help',
  ])
})

test.each<[(keyof UserProfile)[], boolean, boolean]>([
  [['incomes'], true, true],
  [['expenses'], true, false],
  [['expenses', 'incomes'], false, false],
])('without %j the transactions are in the menu: %s, in the phone bar: %s', (rights, inMenu, inBar) => {
  hide(...rights)
  const has = (sections: { entries: { name: string }[] }[]) => names(sections).join(' ').includes('transactions')
  expect([has(menuSections()), has(phoneSections())]).toEqual([inMenu, inBar])
})

test('a phone bar with four pages or fewer is one section', () => {
  expect(phoneSections().map(({ section }) => section)).toEqual(['client', 'today', 'report'])
  hide('items', 'dashboard', 'jobs', 'projects', 'timesheet', 'mileages', 'expenses', 'reports')
  expect(phoneSections()).toMatchObject([{ section: 'all' }])
  expect(names(phoneSections())).toEqual(['clients estimates invoices agenda'])
})

test.each([
  ['/', { isVisible: true, section: 'home', active: 'home' }],
  ['/jobs?tab=2', { isVisible: true, section: 'today', active: 'jobs' }],
  ['/job/5', { isVisible: false }],
  ['/settings', { isVisible: false }],
])('the phone bar on %s', async (path, expected) => {
  router.addRoute({ path: path.split('?')[0], component: {} })
  await router.push(path)
  updatePhoneActions()
  expect(phoneActions).toMatchObject(expected)
})
