import { toAmount, toCents } from './cents'
import type { CurrencyInfo } from './currencies'
import { numberWithCommas, roundTo } from './measures/numbers'

export type Amount = number | string | null | undefined
export interface MoneyOptions {
  /** A missing amount gives an empty text instead of 0. */
  emptyIfNull?: boolean
  /** Number of decimals, 2 by default. */
  decimals?: number
}

/** Rounds to the cent. Use it after each step of a calculation with amounts. */
export const roundMoney = (amount: number) => toAmount(toCents(amount))

/** Splits an amount into its whole units and the text before and after them, which screens show less prominently. */
export function moneyParts(amount: Amount, { symbol, pos }: CurrencyInfo, { emptyIfNull, decimals }: MoneyOptions = {}) {
  if (emptyIfNull && (amount === null || amount === undefined)) return undefined
  const number = Number(amount || 0)
  // Prices that are not known yet come as "-.--".
  const text = isFinite(number) ? numberWithCommas(roundTo(number, decimals || 2).toFixed(decimals || 2)) : '-.--'
  const [whole, cents] = text.split('.')
  return { before: pos === 'p' ? symbol : '', whole, after: `.${cents}${pos === 's' ? symbol : ''}` }
}

/** Formats an amount with its currency: $1,234.50 or 1,234.50€. */
export function floatToMoney(amount: Amount, currency: CurrencyInfo, options?: MoneyOptions) {
  return Object.values(moneyParts(amount, currency, options) ?? {}).join('')
}
