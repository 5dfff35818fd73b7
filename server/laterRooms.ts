import type { House } from './core/house'

/** Questions that screens ask already about records that no room keeps yet. Each answer is true: there are none. */
export function laterRooms({ route }: House) {
  route('POST product', 'anyone', ({ body }) => {
    const { search, selector } = body as Record<string, unknown> ?? {}
    return { items: [], search, selector }
  })
}
