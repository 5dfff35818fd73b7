import { createOnce } from '../core/records/createOnce'
import { create, placeOf, type EntryRequest } from '../transactions/newTransaction'
import { mileageService } from './mileageService'

declare module '../core/events' {
  interface Events {
    'new-mileage': EntryRequest | undefined
  }
}

export async function newMileage(request: EntryRequest = {}) {
  const once = createOnce()
  await create('mileage', async () => {
    const mileage = await placeOf('Mileage', request)
    return once((requestKey) => mileageService.create(mileage, { isdraft: true, requestKey }))
  }, 'create_mileage')
}
