import type { AgendaItem } from '../agenda'
import { timeSpanSeconds } from '../dates/dates'
import { distanceMiles, getCentralGeoCoordinate, type Position } from '../places/distance'

type Stop = Pick<AgendaItem, 'startDate' | 'endDate' | 'assignee' | 'userId' | 'latitude' | 'longitude'>

export const hasPlace = <T extends Stop>(item: T): item is T & Position => !!item.latitude && !!item.longitude

/** Who goes there. */
const ownerOf = ({ assignee, userId }: Stop) => String(assignee || userId || '')

/** The ways of a day: of each member the places in their order, and what lies between two. A place that nobody knows breaks a way. */
export function buildRoutes<T extends Stop>(items: T[]) {
  return [...new Set(items.map(ownerOf))].map((owner) => {
    const way = items.filter((item) => ownerOf(item) === owner)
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
    return { owner, stops: way.filter(hasPlace), legs }
  })
}
