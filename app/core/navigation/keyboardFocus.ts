import { onReady } from '../dialogs/waits'
import { speak } from '../spoken'
import { head } from './head'
import { simplifyUrl } from './navigation'
import { screen } from './router'

const page = () => document.querySelector<HTMLElement>('main')
const heading = () => page()?.querySelector('h1')

/** To the heading of the screen, past bar and menu. */
export function focusHeading() {
  const place = heading() ?? page()
  if (!place) return
  place.tabIndex = -1
  place.focus({ preventScroll: true })
}

/** The link that led to the screen one comes back from: in a list its row. */
const linkThere = () => {
  const left = simplifyUrl(screen.left)
  return [...page()?.querySelectorAll('a') ?? []].find(({ pathname }) => simplifyUrl(pathname) === left)
}

/**
 * A new screen has the focus on its heading, or on the row one comes back to. Where it put the focus into a field itself, and on the first
 * page of a visit, which browsers begin at its top, the heading is said.
 */
export function focusScreen() {
  const { key, cameBack } = screen
  const before = document.activeElement
  speak('')

  function arrive() {
    if (screen.key !== key) return
    const { activeElement } = document
    const isFree = activeElement === document.body || (activeElement === before && !page()?.contains(activeElement))
    if (key > 1 && isFree) {
      const row = cameBack && linkThere()
      if (!row) return focusHeading()
      row.focus({ preventScroll: true })
    }
    speak(heading()?.innerText || head.title)
  }
  // By the second frame the heading names its record, and a long list has drawn the rows it was scrolled to.
  onReady(() => requestAnimationFrame(() => requestAnimationFrame(arrive)))
}
