import { expect, test, vi } from 'vitest'
import { authPersistence } from '../core/device/authPersistence'
import { on } from '../core/events'
import { setUserProfile } from '../core/user/profile'
import { router } from '../core/navigation/router'
import { jumpShowroom, openEntry } from './openEntry'

for (const path of ['/jobs', '/project/:projectId', '/showroom/:id?']) router.addRoute({ path, component: {} })
const address = () => router.currentRoute.value.fullPath

test('the address of a chosen entry contains the address to return to, and the open project', async () => {
  await router.push('/project/7?returnUrl=/old&landing=roof&search=oak&skip=25&take=25')
  openEntry({ name: 'jobs', urls: ['/jobs', '/job'] })
  await vi.waitFor(() => expect(address()).toBe('/jobs?landing=roof&projectId=7&returnUrl=/project/7?landing=roof%26search=oak%26skip=25%26take=25'))
})

test.each([
  ['a visitor', '', undefined, '/showroom?returnUrl=/jobs'],
  ['a user with a business', 'maya', 5, '/showroom/5?returnUrl=/jobs'],
  ['a user without a business', 'maya', undefined, '/jobs'],
])('the showroom of %s', async (_, userName, businessId, expected) => {
  const asked = vi.fn()
  const off = on('show-business-wizard' as never, asked)
  authPersistence.setUserName(userName)
  setUserProfile({ businessId })
  await router.push('/jobs')
  jumpShowroom()
  await vi.waitFor(() => expect(address()).toBe(expected))
  expect(asked.mock.calls.length).toBe(expected === '/jobs' ? 1 : 0)
  off()
})
