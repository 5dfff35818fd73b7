import { test } from 'vitest'
import { member, newAccount, openIn } from './browser'

const support = process.env.VITE_SUPPORT_EMAIL ?? 'support@bildora.example'

test('a call is placed, answered and ended', async () => {
  await newAccount('', support)
  const context = await member(undefined, { email: support })
  const [caller, called] = [await openIn(context, '/phone?phoneNumber=6135550142'), await openIn(context, '/phone')]
  for (const page of [caller, called]) await page.getByText('Status: Ready').waitFor()
  await caller.getByRole('button', { name: 'Call', exact: true }).click()
  await called.getByText('Status: Incoming Call').waitFor()
  await called.getByRole('button', { name: 'Answer Call' }).click()
  for (const page of [caller, called]) await page.getByText('Status: Connected').waitFor()
  await caller.getByRole('button', { name: 'Hang Up' }).click()
  for (const page of [caller, called]) await page.getByText('Status: Disconnected').waitFor()
})
