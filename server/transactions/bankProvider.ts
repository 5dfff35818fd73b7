import { Refusal } from '../core/refusal'

export interface BankTransaction {
  id: string
  account: { id: string, name: string }
  name: string
  date: string
  /** Below 0 what was spent. */
  cents: number
}

const day = 86_400_000
const accounts = { chequing: { id: 'trial-1', name: 'Trial Bank 4821' }, card: { id: 'trial-2', name: 'Trial Card 0073' } }
const daily = [
  [accounts.card, 'Mill Lane Fuel', -82_10], [accounts.chequing, 'Transfer A. Okafor', 1250_00], [accounts.card, 'Cedar & Pine Ltd.', -286_40],
] as const

/** Links bank accounts and tells what was booked. A provider needs a contract: this stand-in knows one bank, which invents it. */
export const bankProvider = {
  async linkToken() {
    return 'trial-link'
  },
  /** The key of a link, for the token that the provider's window gave. */
  async link(publicToken: string) {
    if (publicToken !== 'trial-bank') throw new Refusal(400, 'invalid', 'publicToken')
    return 'trial-key'
  },
  async unlink(_key: string) {},
  /** One a day, of the last two weeks. */
  async transactions(_key: string, now: Date): Promise<BankTransaction[]> {
    const yesterday = Math.floor(now.getTime() / day) - 1
    return Array.from({ length: 14 }, (_, ago) => yesterday - ago).map((number) => {
      const [account, name, cents] = daily[number % daily.length]
      return { id: `trial-${number}`, account, name, cents, date: new Date((number + 0.5) * day).toISOString() }
    })
  },
}
