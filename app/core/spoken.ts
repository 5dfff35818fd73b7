import { pageState } from './pageState'
import { res } from './texts/texts'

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

/** Where something stands now that was moved in a list: "Rails, 2 of 3". */
export const speakPlace = (name: string | null | undefined, index: number, count: number) =>
  speak(`${name || res('NO.NAMES')}, ${index + 1} ${res('QV.OF')} ${count}`)
