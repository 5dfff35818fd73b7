import { expect, test } from 'vitest'
import { ProjectType } from '../../model/documents/projectType'
import { testServer } from '../testServer'

test('accounts can ask, answer and vote once on each post; visitors can read', async () => {
  const { api, guest, person } = await testServer()
  const [ann, bob, visitor] = [await person('ann@example.com'), await person('bob@example.com'), await guest()]
  await ann.api('POST question', { name: 'Two people, one invoice?', description: 'The son pays.' })
  await ann.api('POST question', { name: 'Où est le bon de travail?' })
  const { data: { all } } = await api('GET questions?take=1&skip=1')
  expect(all).toEqual({ total: 2, items: [expect.objectContaining({ name: 'Two people, one invoice?', owner: 'ann', isShared: true, votes: 0 })] })
  const [{ shareId, id }] = all.items
  for (const text of ['INVOICE', 'son pays', 'bon de travail']) {
    expect((await api(`GET questions?filter=${text}`)).data.found.total).toBe(1)
  }

  const answers = []
  for (const [who, description] of [[bob, 'Type both.'], [ann, 'Thanks.']] as const) {
    answers.push((await who.api(`POST answer/${shareId}`, { description })).data)
  }
  const vote = async (who: typeof ann, key: string, vote: number) => (await who.api(`POST vote/${key}`, { vote })).data.votes
  const votes = [await vote(bob, shareId, 1), await vote(ann, shareId, 1), await vote(ann, shareId, 1), await vote(ann, shareId, -1)]
  expect(votes).toEqual([1, 2, 2, 0])
  await vote(bob, answers[1].shareId, 1)
  expect((await api(`GET answer/${shareId}`)).data.answers).toEqual([
    { shareId: answers[1].shareId, votes: 1 }, { shareId, votes: 0 }, { shareId: answers[0].shareId, votes: 0 },
  ])
  await bob.api(`POST comment/project/${answers[0].shareId}`, { body: 'Or send it twice.' })
  expect((await api(`GET comment/project/${answers[0].shareId}`)).data).toMatchObject([{ body: 'Or send it twice.', userName: 'bob' }])

  const refused = [
    await visitor.api('POST question', { name: 'Hello?' }), await visitor.api(`POST vote/${shareId}`, { vote: 1 }),
    await bob.api(`POST vote/${shareId}`, { vote: 100 }), await bob.api('POST question', { name: ' ' }),
    await bob.api(`GET answer/${id}`), await bob.api(`POST answer/${answers[0].shareId}`, { description: 'To an answer' }),
  ]
  expect(refused.map(({ status }) => status)).toEqual([401, 401, 400, 400, 404, 404])
  const many = await Promise.all(Array.from({ length: 12 }, () => bob.api('POST question', { name: 'Buy!' })))
  expect(many.at(-1)!.status).toBe(429)
})

test('a forum question shows nothing of the author\'s business, and its other members can\'t change it or create one as a document', async () => {
  const { api, person, employ } = await testServer()
  const [ann, bob] = [await person('ann@example.com'), await person('bob@example.com')]
  await ann.api('PUT showroomsettings', { name: 'Kilbride & Roy' })
  employ(bob, ann)
  const { data: { id, shareId } } = await ann.api('POST question', { name: 'How?', description: 'That' })
  const { data } = await api(`GET shoppingitem?projectId=${shareId}`)
  expect(data).toMatchObject({ typeId: ProjectType.HelpQuestion, name: 'How?', description: 'That', owner: 'ann' })
  expect(JSON.stringify([data, (await api(`GET showroom/${ann.info.userId}?shareId=${shareId}`)).data])).not.toContain('Kilbride')
  expect((await bob.api(`PUT project/${id}`, { name: 'Why?' })).status).toBe(403)
  expect((await bob.api('POST project', { typeId: ProjectType.HelpQuestion, name: 'Buy!' })).status).toBe(403)
  expect((await ann.api('GET estimates')).data.all.total).toBe(0)
  await ann.api(`DELETE project/${id}`)
  expect((await api('GET questions')).data.all.total).toBe(0)
})
