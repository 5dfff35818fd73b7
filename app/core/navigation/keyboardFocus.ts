import { onReady } from '../dialogs/waits'
import { announce } from '../announce'
import { head } from './head'
import { simplifyUrl } from './navigation'
import { screen } from './router'

const page = () => document.querySelector<HTMLElement>('main')
const heading = () => page()?.querySelector('h1')

/** Moves the focus to the heading of the screen, past app bar and menu. */
export function focusHeading() {
  const place = heading() ?? page()
  if (!place) return
  place.tabIndex = -1
  place.focus({ preventScroll: true })
}

/** Returns the link to the screen from which the user comes back, such as a row of a list. */
const linkThere = () => {
  const left = simplifyUrl(screen.left)
  return [...page()?.querySelectorAll('a') ?? []].find(({ pathname }) => simplifyUrl(pathname) === left)
}

/**
 * Moves the focus to the heading of a new screen or, after a step back, to the link that was opened before. Doesn't move it on the first
 * page of a visit, or if the screen has focused a field itself. Where the heading isn't focused, screen readers announce it.
 */
export function focusScreen() {
  const { key, cameBack } = screen
  const before = document.activeElement
  announce('')

  function arrive() {
    if (screen.key !== key) return
    const { activeElement } = document
    const isFree = activeElement === document.body || (activeElement === before && !page()?.contains(activeElement))
    if (key > 1 && isFree) {
      const row = cameBack && linkThere()
      if (!row) return focusHeading()
      row.focus({ preventScroll: true })
    }
    announce(heading()?.innerText || head.title)
  }
  // Two frames later the heading shows the name of the record, and a long list has drawn the rows at its scroll position.
  onReady(() => requestAnimationFrame(() => requestAnimationFrame(arrive)))
}
