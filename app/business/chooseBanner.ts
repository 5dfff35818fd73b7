import type { Banner } from '../../model/places/banner'
import { askDialog } from '../core/dialogs/dialogs'
import { res } from '../core/texts/texts'
import BannerSearch from './BannerSearch.vue'

/** Lets the user choose from the public directory; with `needsPage` only businesses, without the chains of stores. */
export const chooseBanner = (props: { needsPage?: boolean } = {}) =>
  askDialog<Banner>(BannerSearch, { title: res('REQUESTS.ADDBUS'), closeLabel: 'QV.CLOSE', scrollOff: true, props })
