import { expect, test } from 'vitest'
import { asker, desk, joinTeam, member, newAccount, openIn, person, phone, tokensOf } from './browser'

test('a member is invited, a job is assigned to a team of two, and one of them does it with limited rights', async () => {
  const email = await newAccount('priya')
  const ask = await asker(email)
  const { id } = await ask('PUT', 'showroomsettings', { name: 'Kilbride & Roy' })
  const [kim, marc] = [await newAccount('kim'), await newAccount('marc')]
  await ask('POST', `team/${id}`, { ...await ask('GET', 'team/default'), email: marc })
  await joinTeam(marc)

  const page = await openIn(await member(desk, { email }), '/settings/team')
  const dialog = page.getByRole('dialog').last()
  const press = (name: string) => dialog.getByRole('button', { name, exact: true }).click()
  await page.getByRole('button', { name: 'Send Invite' }).click()
  await dialog.getByLabel('Email').fill(kim)
  await press('Next')
  await dialog.getByLabel('Default Salary Hourly Rate').fill('31.50')
  await press('Send')
  await page.getByText('The invite was sent to').waitFor()
  // Closing the dialog below must not take the focus from this one.
  await dialog.locator('button:focus').filter({ hasText: 'OK' }).press('Enter')
  await page.getByText('Pending').waitFor()
  await joinTeam(kim)
  await page.getByRole('button', { name: 'Refresh' }).click()
  await page.getByText('Pending').waitFor({ state: 'detached' })

  await page.getByRole('button', { name: 'New Team' }).click()
  await dialog.getByLabel('Name').fill('Roof crew')
  await press('Add')
  for (const name of [/^kim/, /^marc/]) await dialog.getByRole('checkbox', { name }).check()
  await press('Save')
  await page.getByText('Users: 2').waitFor()

  const client = await ask('POST', 'client', { name: 'Hintonburg Housing', tel1: '613 555-0118', addressLine1: '77 Armstrong Street' })
  const items = [{ customName: 'Fan', customQuantity: 1, customPrice: 120 }]
  const job = await ask('POST', 'project', { typeId: 2, name: 'Replace exhaust fan', clientId: client.id, items })
  await page.goto(`/job/${job.id}`)
  await page.getByRole('button', { name: /^Assignee/ }).click()
  await dialog.getByRole('checkbox', { name: 'Roof crew' }).check()
  await press('Save')
  await page.getByRole('button', { name: 'Assignee: Roof crew' }).waitFor()
  await page.getByRole('button', { name: 'Finalize' }).click()
  // The link in the mail opens the job to read. Members to whom it is assigned can still work on it.
  await ask('POST', 'share', { action: 7, id: job.id, email: kim, subject: 'Job', body: 'Please' })

  const theirs = await openIn(await member(phone, { email: kim, ProjectTab: 'all' }), '/jobs')
  await theirs.getByRole('main').getByText('Replace exhaust fan').click()
  await theirs.getByText('77 Armstrong Street').first().waitFor()
  // The private notes about the client are not for this member.
  await theirs.getByRole('button', { name: /^Focus/ }).first().click()
  await theirs.getByRole('tab', { name: 'Notes' }).click()
  await theirs.getByText('Select a Client').waitFor()
  await theirs.getByRole('button', { name: 'Close' }).last().click()
  // The PDF has no column for prices and no total, either. Like the server's printer, this browser only sends who is reading.
  const { access_token } = await tokensOf(kim)
  const sheet = await openIn(await person({ extraHTTPHeaders: { Authorization: `Bearer ${access_token}` } }), `/job-preview/${job.id}`)
  await sheet.getByText('Fan', { exact: true }).waitFor()
  expect(await sheet.getByText(/Price|Total/).count()).toBe(0)
  await theirs.getByRole('button', { name: 'In Progress' }).click()
  await theirs.getByRole('button', { name: 'Clock-in' }).waitFor()
  await theirs.getByRole('button', { name: 'Done' }).click()
  await expect.poll(async () => (await ask('GET', `project/${job.id}`)).status).toBe(12)

  const { userId } = (await ask('GET', 'team')).find((member: { email: string }) => member.email === kim)
  const next = await ask('POST', 'project', { typeId: 2, name: 'Seal the duct', assignee: Number(userId) })
  // "Suspend" asks for a confirmation. The member's jobs stay.
  await page.goto('/settings/team')
  await page.getByRole('button', { name: /^kim/ }).click()
  expect(await dialog.getByLabel('Default Salary Hourly Rate').inputValue()).toBe('31.50')
  await press('Suspend')
  await press('Suspend')
  await page.getByText('Suspended').waitFor()
  await theirs.reload()
  await theirs.getByText('You no longer work for this business.').waitFor()
  await theirs.waitForURL('/')

  // The job of the suspended member is assigned to somebody else.
  await page.goto(`/job/${next.id}`)
  await page.getByRole('button', { name: 'Assignee: kim' }).click()
  await dialog.getByRole('checkbox', { name: /^marc/ }).check()
  await press('Save')
  await page.getByRole('button', { name: 'Assignee: marc' }).waitFor()

  // When the suspension ends, the member's open page works for the business again.
  const entry = (await ask('GET', 'team?includeDeleted=true')).find((member: { email: string }) => member.email === kim)
  await ask('PUT', `team/${entry.id}`, { suspended: false })
  await theirs.reload()
  await theirs.getByRole('main').getByText('Kilbride & Roy').waitFor()
})
