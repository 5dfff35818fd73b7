import { HttpError } from '../core/httpError'

export interface BankTransaction {
  id: string
  account: { id: string, name: string }
  name: string
  date: string
  /** Below 0 for money spent. */
  cents: number
}

const day = 86_400_000
const accounts = { chequing: { id: 'trial-1', name: 'Trial Bank 4821' }, card: { id: 'trial-2', name: 'Trial Card 0073' } }
const daily = [
  [accounts.card, 'Mill Lane Fuel', -82_10], [accounts.chequing, 'Transfer A. Okafor', 1250_00], [accounts.card, 'Cedar & Pine Ltd.', -286_40],
] as const

/** Links bank accounts and fetches their transactions. A real provider needs a contract, so this one simulates a bank. */
export const bankProvider = {
  async linkToken() {
    return 'trial-link'
  },
  /** Returns the key of a new link, for the token from the provider's window. */
  async link(publicToken: string) {
    if (publicToken !== 'trial-bank') throw new HttpError(400, 'invalid', 'publicToken')
    return 'trial-key'
  },
  async unlink(_key: string) {},
  /** Returns one transaction for each of the last 14 days. */
  async transactions(_key: string, now: Date): Promise<BankTransaction[]> {
    const yesterday = Math.floor(now.getTime() / day) - 1
    return Array.from({ length: 14 }, (_, ago) => yesterday - ago).map((number) => {
      const [account, name, cents] = daily[number % daily.length]
      return { id: `trial-${number}`, account, name, cents, date: new Date((number + 0.5) * day).toISOString() }
    })
  },
}
