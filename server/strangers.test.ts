import { expect, test } from 'vitest'
import { AccessRight } from '../model/accessRights'
import { testServer } from './testServer'

test('a request with ids of another business never returns data of their records', async () => {
  const { person, employ } = await testServer()
  const ann = await person('ann@example.com')
  const { userId } = ann.info
  await ann.api('PUT user', { lastName: 'Secret' })
  await ann.api('POST location', { dateTime: '2026-03-02T08:00:00Z', latitude: 45.4242, longitude: -75.69 })
  const made = async (kind: string, body: object) => (await ann.api(`POST ${kind}`, { name: 'Secret', ...body })).data.id
  const clientId = await made('client', {})
  const accountId = await made('transactionaccounts', {})
  const categoryId = await made('expensecategories', {})
  const productMappingId = await made('customItem', { label: 'Secret' })

  const bob = await person('bob@example.com')
  const startDate = '2026-03-02T08:00:00Z'
  const tries: [string, object][] = [
    ['agenda', { startDate, clientId }], ['agenda', { startDate, assignee: userId }], ['agenda', { startDate, userId }],
    ['worklog', { startDate, durationSec: 3600, productMappingId }], ['expense', { value: 5, expenseCategoryId: categoryId, validated: true }],
    ['income', { amount: 5, clientId }], ['income', { amount: 5, accountId }], ['income', { amount: 5, categoryId, validated: true }],
    ['mileage', { distance: 5, clientId }],
  ]
  const told: unknown[] = []
  for (const [kind, body] of tries) told.push((await bob.api(`POST ${kind}`, body)).data)
  for (const list of [`agenda?impersonateUserId=${userId}`, 'worklog', 'transactions', 'detailedreport', 'timesheetreport', 'export/detailed/detailed.csv']) {
    const { status, data } = await bob.api(`GET ${list}`)
    expect(status, list).toBe(200)
    told.push(data)
  }
  expect(JSON.stringify(told)).not.toMatch(/Secret|45\.4242/)

  // A member with the right "UserOnly" can't ask for the position or the hourly rate of others.
  await ann.api('POST worklog', { startDate, durationSec: 60, rate: 45.4242 })
  employ(bob, ann, { agenda: AccessRight.UserOnly, timesheet: AccessRight.UserOnly })
  for (const question of [`agenda?impersonateUserId=${userId}`, `team/${userId}`]) {
    expect(JSON.stringify((await bob.api(`GET ${question}`)).data), question).not.toContain('45.4242')
  }
})
