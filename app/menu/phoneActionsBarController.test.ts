import { effectScope, nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import { AccessRight } from '../../model/accessRights'
import { setUserProfile } from '../core/user/profile'
import { phoneActions } from './phoneActions'
import { phoneActionsBarController } from './phoneActionsBarController'

vi.mock('../core/navigation/router', async (original) => ({ ...await original(), hasScreen: () => true }))

function bar() {
  Object.assign(phoneActions, { section: 'client', active: 'clients' })
  return effectScope().run(phoneActionsBarController)!
}

test.each([
  [-0.2, 'client'],
  [-0.3, 'today'],
  [-0.8, 'report'],
  [0.8, 'client'],
])('a swipe over %d of the bar\'s width ends at %s', (part, section) => {
  const { press, drag, release } = bar()
  press({ clientX: 200, clientY: 0 })
  drag({ clientX: 200 + part * 400, clientY: 0 })
  release(400)
  expect(phoneActions.section).toBe(section)
})

test('a movement of five pixels or more counts as a swipe', () => {
  const controller = bar()
  for (const [y, isSwiped] of [[4, false], [5, true]] as const) {
    controller.press({ clientX: 0, clientY: 0 })
    controller.drag({ clientX: 0, clientY: y })
    expect(controller.isSwiped).toBe(isSwiped)
  }
})

test('a change of the visible entries removes the highlight', async () => {
  bar()
  setUserProfile({ incomes: AccessRight.Hidden })
  await nextTick()
  expect(phoneActions.active).toBe('clients')
  setUserProfile({ jobs: AccessRight.Hidden })
  await nextTick()
  expect(phoneActions.active).toBeUndefined()
})
