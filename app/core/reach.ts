import { hasListener } from './events'
import { hasScreen } from './router'

/** Whether an entry, tile or button leads anywhere: its address has a screen, its event an answerer. Others are not drawn. */
export const canOpen = (target: { url: string } | { event: string }) =>
  ('url' in target ? hasScreen(target.url) : hasListener(target.event))
