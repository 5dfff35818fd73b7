import { pageState } from './pageState'
import { res } from './texts/texts'

/** A hidden text on the page. Screen readers read it aloud when it changes. */
export const announced = pageState(() => ({ text: '' }))

let rest: ReturnType<typeof setTimeout> | undefined

/**
 * Lets screen readers announce a change on the page: announce('Total $1,356.00')
 * Waits until there is no further call for a second, for example while the user types; then the last text is read.
 */
export function announce(text: string) {
  clearTimeout(rest)
  // Emptied first: screen readers don't read an unchanged text again.
  announced.text = ''
  rest = setTimeout(() => { announced.text = text }, 1000)
}

/** Announces the new place of an entry that was moved in a list: "Rails, 2 of 3". */
export const announcePlace = (name: string | null | undefined, index: number, count: number) =>
  announce(`${name || res('NO.NAMES')}, ${index + 1} ${res('QV.OF')} ${count}`)
