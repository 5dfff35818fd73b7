import { res, sentence } from '../core/texts/texts'

/** The token for each test card. The server accepts the first, refuses the second, and answers slowly for the third. */
const testCards: Record<string, string> = {
  4242424242424242: 'trial-card', 4000000000000002: 'trial-refused', 4000000000003000: 'trial-slow',
}
export const testCard = '4242 4242 4242 4242'

export interface TypedCard { number: string, expiry: string, code: string }

const digits = (text: string) => text.replace(/\D/g, '')

export const tokenOf = ({ number }: TypedCard) => testCards[digits(number)]

/** Returns the error of a card that may be typed only in part; undefined when there is none. */
export function cardFault({ number, expiry }: TypedCard, today = new Date()) {
  if (digits(number).length === 16 && !testCards[digits(number)]) return sentence('CARD.TRIALONLY', testCard)
  const [month, year] = [Number(digits(expiry).slice(0, 2)), Number(digits(expiry).slice(2))]
  const isOver = digits(expiry).length === 4 && (!month || month > 12 || new Date(2000 + year, month) <= today)
  return isOver ? res('CARD.EXPIRED') : undefined
}

export const isCardComplete = (card: TypedCard) => !!tokenOf(card) && digits(card.expiry).length === 4 && digits(card.code).length >= 3
