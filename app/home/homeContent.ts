import { defaultRows } from '../../model/home'
import { userState } from '../core/pageState'
import { fetchUserId } from '../core/http/userId'
import { homeContentService } from './homeContentService'

/** Content of the home screen, which is kept for the next visit. */
export const home = userState(() => ({
  /** Content composed by the server; undefined for the default content. */
  html: undefined as string | undefined,
  rows: defaultRows,
  /** The server has responded, or the request has failed. */
  isKnown: false,
  /** After two seconds, the placeholders are removed. */
  hasWaited: false,
  /** Identifies the newest request: responses to older ones are ignored. Undefined before the first request. */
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
    // A background request: if it fails, the current content stays.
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
