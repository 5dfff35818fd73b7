import type { PanelOptions } from '../../model/home'
import { lazy } from '../core/lazy'
import FocusPanel from './FocusPanel.vue'
import LocationPrompt from './LocationPrompt.vue'
import PromotionTile from './PromotionTile.vue'
import QuickAction from './QuickAction.vue'

/** The component for each type of single panel. */
export const tiles = {
  'focus': FocusPanel,
  'form': lazy(() => import('./FormTile.vue')),
  'promotion': PromotionTile,
  'quick-action': QuickAction,
  'search': lazy(() => import('./SearchPanel.vue')),
  'sel-location': LocationPrompt,
  'service-picker': lazy(() => import('../controls/search/ServicePicker.vue')),
}

/** The types of rows of tiles, with their default layout. */
export const rows: Record<string, PanelOptions> = {
  'quick-actions': { center: true },
  'carousel': { carousel: true },
  'forms': {},
  'promotions': { center: true },
}
