import { expect, test, vi } from 'vitest'
import type { Client } from '../../model/client'
import { clientDraft } from './clientDraft'
import { clientService } from './clientService'

test('changes made after a lost response are saved, too', async () => {
  const draft = clientDraft({ typeId: 1, name: 'Ann' })
  vi.spyOn(clientService, 'create').mockRejectedValueOnce({ status: -1 }).mockResolvedValueOnce({ id: 5, typeId: 1, name: 'Ann' })
  const update = vi.spyOn(clientService, 'update').mockImplementation(async (_id, sent) => sent as Client)
  await expect(draft.save()).rejects.toBeTruthy()
  draft.client.tel1 = '613 555 0100'
  expect(await draft.save()).toMatchObject({ id: 5, tel1: '613 555 0100' })
  expect(update).toHaveBeenCalledExactlyOnceWith(5, expect.anything(), ['tel1'])
})
