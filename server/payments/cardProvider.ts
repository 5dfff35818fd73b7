import { randomBytes } from 'node:crypto'
import { HttpError } from '../core/httpError'

/**
 * Charges and refunds cards. A real provider needs a contract, so this placeholder moves no money. It accepts the tokens that the card
 * field of the page makes from test numbers. A charge or refund that is repeated with the same `requestKey` must only be made once.
 */
export const cardProvider = {
  async charge({ token }: { token: string, cents: number, requestKey?: string }) {
    if (token === 'trial-slow') await new Promise((done) => setTimeout(done, 3000))
    else if (token !== 'trial-card') throw new HttpError(402, 'cardRefused')
    return newCode()
  },
  async refund(_payment: { code: string | null, cents: number, requestKey?: string }) {
    return newCode()
  },
}

export const newCode = () => randomBytes(5).toString('hex').toUpperCase()
