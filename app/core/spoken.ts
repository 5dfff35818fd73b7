import { pageState } from './pageState'

/** The live line of the frame, which screen readers read aloud when it changes. */
export const spoken = pageState(() => ({ text: '' }))

let rest: ReturnType<typeof setTimeout> | undefined

/**
 * Tells those who listen what others see change: speak('Total $1,356.00'). It is said once typing rests; of all that came until then the
 * last counts.
 */
export function speak(text: string) {
  clearTimeout(rest)
  // Emptied first, or the same words would not be read again.
  spoken.text = ''
  rest = setTimeout(() => { spoken.text = text }, 1000)
}
