import type { AgendaItem, AgendaUser } from '../agenda'
import { timeSpanSeconds } from '../dates/dates'
import { distanceMiles, getCentralGeoCoordinate, type Position } from '../places/distance'
import { entriesOf, type Given } from './lanes'

type Stop = Given & Pick<AgendaItem, 'startDate' | 'endDate' | 'latitude' | 'longitude'>

export const hasPlace = <T extends Stop>(item: T): item is T & Position => !!item.latitude && !!item.longitude

/** Returns each member's route of a day: the stops in order, and the legs between them. No leg leads to or from an unknown place. */
export function buildRoutes<T extends Stop>(items: T[], users: Pick<AgendaUser, 'userId'>[]) {
  return users.map((user) => {
    const way = [...entriesOf(items, user)]
      .sort((a, b) => new Date(a.startDate!).getTime() - new Date(b.startDate!).getTime())
    const legs = way.flatMap((to, index) => {
      const from = way[index - 1]
      if (!from || !hasPlace(from) || !hasPlace(to)) return []
      return {
        from, to, miles: distanceMiles(from, to), middle: getCentralGeoCoordinate([from, to])!,
        /** Seconds from the end of one appointment to the start of the next. */
        gapSec: from.endDate && to.startDate ? timeSpanSeconds(new Date(from.endDate), new Date(to.startDate)) : undefined,
      }
    })
    return { owner: user.userId, stops: way.filter(hasPlace), legs }
  })
}
