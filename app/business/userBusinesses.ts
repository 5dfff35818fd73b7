import type { Showroom } from '../../model/business'
import { getUserProfile } from '../core/user/profile'
import { profileService } from './profileService'
import { showroomService } from './showroomService'

export interface UserBusiness extends Showroom {
  id: number
  address: string
  /** This is the current business of the page. */
  active: boolean
}

const inOrder = (one: UserBusiness, other: UserBusiness) => {
  if (!one.name !== !other.name) return one.name ? -1 : 1
  return one.name === other.name ? one.id - other.id : one.name! < other.name! ? -1 : 1
}

/** Loads the businesses with these ids, sorted by name. Leaves out those that fail, and throws only if all do. */
async function businessesOf(ids: (number | string)[]) {
  const answers = await Promise.allSettled(ids.map((id) => showroomService.getShowroom(Number(id))))
  const found = answers.flatMap((answer) => (answer.status === 'fulfilled' && answer.value?.id ? [answer.value] : []))
  const [first] = answers
  if (!found.length && first?.status === 'rejected') throw first.reason
  const { workspace } = getUserProfile()
  return found.map((business): UserBusiness => ({
    ...business, id: business.id!, active: business.id === workspace,
    address: [business.addressLine1, business.city].filter(Boolean).join(', '),
  })).sort(inOrder)
}

/** Returns the businesses among which the user can switch. */
export const selectableBusinesses = () => businessesOf(getUserProfile().businessIds ?? [])

/** Returns all businesses to which the user belongs. */
export const allUserBusinesses = async () => businessesOf((await profileService.getUserBusinesses()).businesses?.map(({ id }) => id) ?? [])
