import { capital } from './capital'

/** `pos`: the symbol stands before the number (p) or after it (s). */
export interface CurrencyInfo { code: string, name: string, country: string, symbol: string, pos: 'p' | 's' }

/** The currencies that a business can choose. */
export const currencies: readonly CurrencyInfo[] = [
  { code: 'USD', name: 'United States Dollar', country: 'us', symbol: '$', pos: 'p' },
  { code: 'CAD', name: 'Canadian Dollar', country: 'canada', symbol: '$', pos: 's' },
  { code: 'AUD', name: 'Australian Dollar', country: 'australia', symbol: '$', pos: 's' },
  { code: 'EUR', name: 'Euro', country: 'europe', symbol: '€', pos: 's' },
  { code: 'GBP', name: 'British Pound Sterling', country: 'uk', symbol: '£', pos: 's' },
]

export const currencyName = ({ code, name }: CurrencyInfo, language: string) => {
  if (language === 'en') return name
  const known = new Intl.DisplayNames(language, { type: 'currency' }).of(code)!
  return capital(known)
}

/** Returns the chosen currency, or else that of the country, or else the US dollar. */
export const findCurrency = (code?: string | null, country?: string | null) =>
  currencies.find((one) => one.code === code) ?? currencies.find((one) => one.country === country) ?? currencies[0]
