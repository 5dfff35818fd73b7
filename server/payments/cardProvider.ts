import { randomBytes } from 'node:crypto'
import { Refusal } from '../core/refusal'

/**
 * Charges and refunds cards. A provider needs a contract: this stand-in knows the tokens that the page's own card field makes of test
 * numbers, and moves no money. `requestKey` makes a charge that is tried again one charge.
 */
export const cardProvider = {
  async charge({ token }: { token: string, cents: number, requestKey?: string }) {
    if (token === 'trial-slow') await new Promise((done) => setTimeout(done, 3000))
    else if (token !== 'trial-card') throw new Refusal(402, 'cardRefused')
    return newCode()
  },
  async refund(_payment: { code: string | null, cents: number, requestKey?: string }) {
    return newCode()
  },
}

export const newCode = () => randomBytes(5).toString('hex').toUpperCase()
