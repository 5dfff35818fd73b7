import type { AgendaItem, AgendaUser } from '../agenda'
import { timeSpanSeconds } from '../dates/dates'
import { distanceMiles, getCentralGeoCoordinate, type Position } from '../places/distance'
import { entriesOf, type Given } from './lanes'

type Stop = Given & Pick<AgendaItem, 'startDate' | 'endDate' | 'latitude' | 'longitude'>

export const hasPlace = <T extends Stop>(item: T): item is T & Position => !!item.latitude && !!item.longitude

/** The ways of a day: of each member the places in their order, and what lies between two. A place that nobody knows breaks a way. */
export function buildRoutes<T extends Stop>(items: T[], users: Pick<AgendaUser, 'userId'>[]) {
  return users.map((user) => {
    const way = [...entriesOf(items, user)]
      .sort((a, b) => new Date(a.startDate!).getTime() - new Date(b.startDate!).getTime())
    const legs = way.flatMap((to, index) => {
      const from = way[index - 1]
      if (!from || !hasPlace(from) || !hasPlace(to)) return []
      return {
        from, to, miles: distanceMiles(from, to), middle: getCentralGeoCoordinate([from, to])!,
        /** The time between both. */
        gapSec: from.endDate && to.startDate ? timeSpanSeconds(new Date(from.endDate), new Date(to.startDate)) : undefined,
      }
    })
    return { owner: user.userId, stops: way.filter(hasPlace), legs }
  })
}
