import { h, reactive, render } from 'vue'
import { res } from '../core/texts/texts'
import type { CardClient, CardElement } from './cardClient'
import { cardFault, isCardComplete, tokenOf, type TypedCard } from './trialCard'
import TrialCard from './TrialCard.vue'

/** Replaces the client of the card provider when none is set up. Only accepts test cards, and no money is charged. */
export function trialCardClient(): CardClient {
  const card = reactive<TypedCard>({ number: '', expiry: '', code: '' })

  function create(): CardElement {
    let place: HTMLElement | undefined
    let changed: Parameters<CardElement['on']>[1] = () => {}
    return {
      mount(element) {
        place = element
        const onChange = () => {
          const message = cardFault(card)
          changed({ error: message ? { message } : undefined, empty: !Object.values(card).some(Boolean) })
        }
        render(h(TrialCard, { card, onChange }), element)
      },
      on: (_event, listener) => { changed = listener },
      destroy: () => { if (place) render(null, place) },
    }
  }

  return {
    elements: () => ({ create }),
    async createToken() {
      const message = cardFault(card) ?? (isCardComplete(card) ? undefined : res('CARD.INCOMPLETE'))
      return message ? { error: { message } } : { token: { id: tokenOf(card) } }
    },
  }
}
