// @vitest-environment jsdom
import { createApp, h } from 'vue'
import { expect, test } from 'vitest'
import { AccessRight } from '../../model/accessRights'
import type { UserProfile } from '../../model/user'
import { setUserProfile } from '../core/user/profile'
import DayItems from './DayItems.vue'

test('who sees the timers of colleagues has the buttons of their own', () => {
  setUserProfile({ timesheet: AccessRight.ViewAll } as UserProfile)
  const items = [1, 2].map((userId) => ({ id: userId, userId, startDate: '2026-10-15T08:00:00Z' }))
  const place = document.createElement('div')
  createApp(() => h(DayItems, { items, userId: '2', isTimesheet: true })).mount(place)
  expect([...place.querySelectorAll('.work')].map((entry) => !!entry.querySelector('.steps'))).toEqual([false, true])
})
