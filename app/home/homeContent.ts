import { defaultRows } from '../../model/home'
import { userState } from '../core/pageState'
import { fetchUserId } from '../core/http/userId'
import { homeContentService } from './homeContentService'

/** What the home screen shows. The next visit begins with it. */
export const home = userState(() => ({
  /** Content that the server composed, in place of what ships with the application. */
  html: undefined as string | undefined,
  rows: defaultRows,
  /** The server has answered, or can't. */
  isKnown: false,
  /** After this time the placeholders give way. */
  hasWaited: false,
  /** Names the newest load, none before the first: the answers of others come too late. */
  newest: undefined as symbol | undefined,
  scrollY: 0,
}))

export async function loadHome() {
  const mine = home.newest = Symbol()
  const isNewest = () => home.newest === mine
  setTimeout(() => { if (isNewest()) home.hasWaited = true }, 2000)
  try {
    await fetchUserId()
    const { html, dashboard, partial } = await homeContentService.getContentHtml({ partial: !home.rows.length })
    if (!isNewest()) return
    Object.assign(home, { html, rows: dashboard?.rows ?? [], isKnown: true })
    if (partial) await loadMore(isNewest)
  } catch {
    // The user asked for nothing: what stands here goes on to serve.
    if (isNewest()) home.isKnown = true
  }
}

async function loadMore(isNewest: () => boolean) {
  for (let more = home.rows.length > 0; more;) {
    const { dashboard, partial } = await homeContentService.getDashboard(home.rows.length)
    if (!isNewest()) return
    const rows = dashboard?.rows ?? []
    home.rows = [...home.rows, ...rows]
    more = !!partial && rows.length > 0
  }
}
