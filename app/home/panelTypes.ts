import type { PanelOptions } from '../../model/home'
import { late } from '../core/late'
import FocusPanel from './FocusPanel.vue'
import LocationPrompt from './LocationPrompt.vue'
import PromotionTile from './PromotionTile.vue'
import QuickAction from './QuickAction.vue'

/** What draws a single panel of each type. */
export const tiles = {
  'focus': FocusPanel,
  'form': late(() => import('./FormTile.vue')),
  'promotion': PromotionTile,
  'quick-action': QuickAction,
  'search': late(() => import('./SearchPanel.vue')),
  'sel-location': LocationPrompt,
  'service-picker': late(() => import('../controls/search/ServicePicker.vue')),
}

/** The rows of tiles, and how they stand unless a row says otherwise. */
export const rows: Record<string, PanelOptions> = {
  'quick-actions': { center: true },
  'carousel': { carousel: true },
  'forms': {},
  'promotions': { center: true },
}
