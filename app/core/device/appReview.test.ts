/*
 * Tests isRightMoment at one fixed moment, with stored dates counted back from it so that rows can
 * sit exactly on the 3 and 30 day limits. The cache is cleared first, or one row's RatingShownDate
 * would reach the next.
 */
import { beforeEach, expect, test } from 'vitest'
import { isRightMoment } from './appReview'
import { authPersistence } from './authPersistence'

const now = new Date(2026, 5, 30, 12)
/**
 * Dates are stored as text in Unix seconds: 3 days back is 259,200 less.
 */
const secondsAgo = (days: number) => String(Number(now) / 1000 - days * 86_400)

beforeEach(authPersistence.forgetMemory)

test.each([
  { firstStart: 2.99, right: false },
  { firstStart: 3, right: true },
  { firstStart: 90, shown: 29, right: false },
  { firstStart: 90, shown: 30, right: true },
  { firstStart: 90, shown: 30, sent: 1, right: false },
])('asks for a review after $firstStart days of use, asked $shown days ago, sent $sent: $right', ({ firstStart, shown, sent, right }) => {
  authPersistence.setValue('FirstStartDate', secondsAgo(firstStart))
  if (shown) authPersistence.setValue('RatingShownDate', secondsAgo(shown))
  authPersistence.setRatingSent(sent)
  expect(isRightMoment(now)).toBe(right)
})
