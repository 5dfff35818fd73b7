import type { PortfolioItem } from '../../model/business'
import { http } from '../core/http/http'

/** The licences, insurances and finished jobs of the user's business. */
export const portfolioService = {
  createPortfolio: (item: PortfolioItem, requestKey: string) => http.post<PortfolioItem>('portfolio', item, { requestKey }),
  updatePortfolio: (item: PortfolioItem) => http.put<PortfolioItem>('portfolio', item),
  deletePortfolio: (id: PortfolioItem['id']) => http.delete<void>(`portfolio/${id}`),
}
