import { toAmount, toCents } from './cents'
import type { CurrencyInfo } from './currencies'
import { numberWithCommas, roundTo } from './measures/numbers'

export type Amount = number | string | null | undefined
export interface MoneyOptions {
  /** No amount gives no text, instead of 0. */
  emptyIfNull?: boolean
  /** 2 unless prices need more. */
  decimals?: number
}

/** To the cent. Every step of a calculation with amounts goes through it. */
export const roundMoney = (amount: number) => toAmount(toCents(amount))

/** An amount as it is drawn: the whole units carry the weight, what stands around them steps back. */
export function moneyParts(amount: Amount, { symbol, pos }: CurrencyInfo, { emptyIfNull, decimals }: MoneyOptions = {}) {
  if (emptyIfNull && (amount === null || amount === undefined)) return undefined
  const number = Number(amount || 0)
  // Prices that are not known yet come as "-.--".
  const text = isFinite(number) ? numberWithCommas(roundTo(number, decimals || 2).toFixed(decimals || 2)) : '-.--'
  const [whole, cents] = text.split('.')
  return { before: pos === 'p' ? symbol : '', whole, after: `.${cents}${pos === 's' ? symbol : ''}` }
}

/** $1,234.50 or 1,234.50€; nothing for no amount when emptyIfNull is set. */
export function floatToMoney(amount: Amount, currency: CurrencyInfo, options?: MoneyOptions) {
  return Object.values(moneyParts(amount, currency, options) ?? {}).join('')
}
