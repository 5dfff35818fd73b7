import { expect, test } from 'vitest'
import { asker, joinTeam, member, newAccount, open, openIn, phone, tokensOf } from './browser'

/** Email address of the support account. `npm test` sets it for build and server. */
const support = process.env.VITE_SUPPORT_EMAIL ?? 'support@bildora.example'
const picture = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64')

test('a visitor sends support a question with a picture, and gets the answer in the same chat', async () => {
  await newAccount('', support)
  const visitor = await open('/', phone)
  await visitor.getByRole('button', { name: 'Conversations' }).click()
  const question = visitor.getByRole('dialog')
  await question.getByText('Please leave your email address').waitFor()

  await question.getByRole('button', { name: 'Attach an image or a file' }).click()
  const chooser = visitor.waitForEvent('filechooser')
  await visitor.getByRole('button', { name: 'Attach an image', exact: true }).click()
  await (await chooser).setFiles([{ name: 'wall.png', mimeType: 'image/png', buffer: picture }])
  await question.getByRole('button', { name: /wall/ }).first().waitFor()
  const asked = `What is this? ${crypto.randomUUID()}`
  await question.locator('#chatMsgInput').fill(asked)
  await question.getByRole('button', { name: 'Send' }).click()
  await question.getByText(asked).waitFor()

  const helper = await openIn(await member(undefined, { email: support }))
  await helper.getByRole('button', { name: 'Conversations' }).click()
  await helper.getByRole('dialog').getByText(asked).click()
  const answer = helper.getByRole('dialog', { name: 'Guest' })
  await answer.getByRole('button', { name: 'wall.png Image 1' }).waitFor()
  await answer.locator('#chatMsgInput').fill('A wall,')
  await helper.keyboard.press('Shift+Enter')
  await helper.keyboard.type('I think.')
  await helper.keyboard.press('Enter')

  await question.getByText(/A wall,\s+I think\./).waitFor()
  await question.getByRole('listitem').filter({ hasText: asked }).getByRole('img', { name: 'Read' }).waitFor()
})

test('a colleague who is added to a conversation between two people can read it together with both', async () => {
  const [maya, ann, bob] = [await newAccount('maya'), await newAccount('ann'), await newAccount('bob')]
  const ask = await asker(maya)
  const { id } = await ask('PUT', 'showroomsettings', { name: 'Kilbride & Roy' })
  for (const email of [ann, bob]) {
    await ask('POST', `team/${id}`, { ...await ask('GET', 'team/default'), email })
    await joinTeam(email)
  }
  const { userId } = await tokensOf(maya)
  await (await asker(ann))('POST', 'chat', { msg: 'Where is the ladder?', userId })

  const page = await openIn(await member(undefined, { email: maya }))
  await page.getByRole('button', { name: 'Conversations' }).click()
  await page.getByRole('dialog').getByText('Where is the ladder?').click()
  for (const name of ['Attach an image or a file', 'Add a team member']) await page.getByRole('button', { name }).click()
  await page.getByRole('checkbox', { name: /^bob/ }).check()
  await page.getByRole('button', { name: 'OK' }).click()
  await page.getByRole('dialog', { name: /^New Channel/ }).locator('#chatMsgInput').fill('Bob has it.')
  await page.keyboard.press('Enter')
  for (const email of [ann, bob]) {
    const read = await asker(email)
    await expect.poll(async () => (await read('GET', 'conversations')).msgs.map(({ msg }: { msg: string }) => msg)).toContain('Bob has it.')
  }
})
