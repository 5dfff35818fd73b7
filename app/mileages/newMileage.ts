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
  const mileage = placeOf('Mileage', request)
  await create('mileage', () => once((requestKey) => mileageService.create(mileage, { requestKey })), 'create_mileage')
}
