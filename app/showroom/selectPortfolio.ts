import type { PortfolioItem, PortfolioType } from '../../model/business'
import { askDialog } from '../core/dialogs/dialogs'
import { res, type TextKey } from '../core/texts/texts'
import PortfolioEdit from './PortfolioEdit.vue'

const titles: Record<PortfolioType, TextKey> = { license: 'SHOWROOM.LICENSES', insurance: 'SHOWROOM.INSURANCES', portfolio: 'SHOWROOM.PORTFOLIO' }

/** Edits an entry on the page of a business, or creates one. Returns the saved entry, or null if it was deleted. */
export const selectPortfolio = (request: { type: PortfolioType, item?: PortfolioItem }) =>
  askDialog<PortfolioItem | null>(PortfolioEdit, { title: res(titles[request.type]), popupStyle: true, props: request })
