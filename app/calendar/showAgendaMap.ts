import type { AgendaItem } from '../../model/agenda'
import { analyticsService } from '../core/device/analytics'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import AgendaMap from './AgendaMap.vue'

/** Lets the user move an appointment on the map of its day. Returns it with the chosen time and member. */
export function showAgendaMap(agenda: AgendaItem) {
  analyticsService.sendEvent('show-agenda-map-view')
  return askDialog<AgendaItem>(AgendaMap, { title: res('MAP.MAP'), wide: true, noScroll: true, scrollOff: true, props: { agenda } })
}
