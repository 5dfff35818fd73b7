import { expect, test, vi } from 'vitest'
import { savedRecord } from './savedRecord'

interface Note { id?: number, title?: string, body?: string, total?: number }

test('a save names the changed fields, keeps text typed meanwhile and takes over values from the server', async () => {
  const update = vi.fn(async (sent: Partial<Note>): Promise<Partial<Note>> => {
    saved.record.value!.body = 'typed meanwhile'
    return { ...sent, total: 12, body: 'by a colleague' }
  })
  const saved = savedRecord<Note>({ update })
  saved.take({ id: 1, title: 'Roof', body: '', total: 0 })
  saved.record.value!.title = 'New roof'
  await saved.save()
  expect(update.mock.calls.map(([, modified]: unknown[]) => modified)).toEqual([['title']])
  expect(saved.record.value).toEqual({ id: 1, title: 'New roof', body: 'typed meanwhile', total: 12 })

  await saved.save()
  expect(update.mock.lastCall).toMatchObject([{ body: 'typed meanwhile' }, ['body'], {}])
})

test('the next save waits for a failed one, and includes its changes', async () => {
  const answers = [Promise.reject(new Error('full')), Promise.resolve(undefined)]
  const update = vi.fn((_: Partial<Note>) => answers.shift()!)
  const saved = savedRecord<Note>({ update })
  saved.take({ id: 1, title: 'Roof' })
  saved.record.value!.title = 'Porch'
  const first = saved.save()
  saved.record.value!.title = 'Garage'
  const second = saved.save()
  await expect(first).rejects.toThrow('full')
  await second
  expect([update.mock.lastCall![0].title, saved.isChanged()]).toEqual(['Garage', false])
})

test('a change that is taken back after a lost response is saved: the server may have it', async () => {
  const update = vi.fn(async (_sent: object, _modified: string[]) => undefined).mockRejectedValueOnce({ status: -1 })
  const saved = savedRecord<{ id: number, price: number, design: string }>({
    update, parts: (field, now, before) => (field !== 'design' ? undefined : now === before ? [] : ['design.8']),
  })
  saved.take({ id: 1, price: 100, design: 'oak' })
  Object.assign(saved.record.value!, { price: 200, design: 'pine' })
  await saved.save().catch(() => {})
  Object.assign(saved.record.value!, { price: 100, design: 'oak' })
  await saved.save()
  await saved.save()
  expect(update.mock.calls.slice(1).map(([, modified]) => modified)).toEqual([['price', 'design.8']])
})

test('a field that was emptied is saved', async () => {
  const saved = savedRecord<Note>({ update: async () => ({ id: 1 }) })
  saved.take({ id: 1, title: 'Roof' })
  saved.record.value!.title = undefined
  await saved.save()
  expect(saved.isChanged()).toBe(false)
})

test('parts of a field can be saved by themselves', async () => {
  const update = vi.fn(async () => undefined)
  const saved = savedRecord<{ id: number, design: Record<number, string> }>({
    update,
    parts: (field, now, before) => (field === 'design'
      ? Object.keys(now as object).filter((id) => (now as never)[id] !== (before as never)[id]).map((id) => `design.${id}`)
      : undefined),
  })
  saved.take({ id: 1, design: { 7: 'oak', 8: '' } })
  saved.record.value!.design[8] = 'pine'
  await saved.save()
  expect(update).toHaveBeenCalledWith(expect.anything(), ['design.8'], {})
})

test('reloading empties fields that the server no longer sends', async () => {
  const saved = savedRecord<{ id: number, clientId: number | null, clientName?: string }>({ update: async () => undefined })
  saved.take({ id: 1, clientId: 7, clientName: 'Nora' })
  await saved.renew(async () => ({ id: 1, clientId: null }))
  expect([saved.record.value!.clientName, saved.isChanged()]).toEqual([undefined, false])
})

test('reloading keeps unsaved changes, and the status that the user saw before changing it', async () => {
  const update = vi.fn(async () => undefined)
  const saved = savedRecord<{ id: number, title: string, place: string, status: number }>({ update })
  saved.take({ id: 1, title: 'Roof', place: 'Elm St', status: 10 })
  const { value } = saved.record
  Object.assign(value!, { title: 'New roof', status: 11 })
  await saved.renew(async () => ({ id: 1, title: 'Old roof', place: 'Oak St', status: 12 }))
  expect(value).toEqual({ id: 1, title: 'New roof', place: 'Oak St', status: 11 })
  update.mockRejectedValueOnce({ status: 409, data: { code: 'status_changed', status: 12 } } as never)
  await saved.save().catch(() => {})
  await saved.save()
  expect(update.mock.calls.map(([, , how]: unknown[]) => how)).toEqual([{ seenStatus: 10 }, { seenStatus: 12 }])

  // A response is outdated if the record was saved during the request.
  await saved.renew(async () => {
    value!.title = 'Porch'
    await saved.save()
    return { id: 1, title: 'New roof', place: 'Oak St', status: 11 }
  })
  expect(value!.title).toBe('Porch')
})
