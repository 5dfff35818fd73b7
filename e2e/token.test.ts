import { expect, test } from 'vitest'
import { openIn, person } from './browser'

/** A browser whose user signed in a while ago. */
async function returning(refreshToken?: string) {
  const context = await person()
  const email = `ann${Date.now()}@example.com`
  const password = 'Ladder-and-brush-7'
  await context.request.post('/vostrand/api/Account/Register', { data: { Email: email, Password: password, ConfirmPassword: password } })
  const form = { grant_type: 'password', client_id: 'bildora', username: email, password }
  const user = await (await context.request.post('/vostrand/Token', { form })).json()
  await context.addInitScript((stored) => {
    for (const [key, value] of Object.entries(stored)) localStorage[`ls.${key}`] ??= JSON.stringify(value)
  }, { Token: 'expired', RefreshToken: refreshToken ?? user.refresh_token, UserId: String(user.userId), UserName: user.userName, Email: email })

  const renewals: number[] = []
  context.on('response', (response) => {
    if (response.url().endsWith('/Token') && response.request().method() === 'POST') renewals.push(response.status())
  })
  return { page: await openIn(context), renewals }
}

test('who comes back after a while goes on without signing in', async () => {
  const { page, renewals } = await returning()
  await page.waitForFunction(() => localStorage['ls.Token'] !== '"expired"')
  await page.waitForLoadState('networkidle')
  expect(renewals).toEqual([200])
  expect(await page.getByRole('dialog').count()).toBe(0)
})

test('who was signed out for good is asked to sign in', async () => {
  const { page } = await returning('revoked')
  await page.getByRole('dialog', { name: 'Sign In' }).waitFor()
})
