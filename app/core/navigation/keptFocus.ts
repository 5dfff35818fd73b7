import { focusNotes } from '../dialogs/dialogs'

/**
 * Hides the focus ring after a click or tap, except around fields, as other browsers do. Safari doesn't focus a pressed button or link,
 * and therefore draws a ring around the next element that a script focuses, such as the title of a new screen.
 */
export function hideRings() {
  let isPressed = false
  document.addEventListener('pointerdown', () => { isPressed = true }, true)
  document.addEventListener('keydown', () => {
    isPressed = false
    document.activeElement?.removeAttribute('data-pressed')
  }, true)
  document.addEventListener('focus', ({ target }) => {
    if (!(target instanceof Element)) return
    target.toggleAttribute('data-pressed', isPressed && target.matches(':focus-visible:not(input, select, textarea, [contenteditable])'))
  }, true)
}

const parentsOf = (element: Element | null): Element[] => (element ? [element, ...parentsOf(element.parentElement)] : [])

/**
 * Notes the place of an element. The returned function focuses the element again or, if it is gone, the link or button that is now at its
 * place: what has replaced it, or the next row of a list. It does nothing if something else has the focus, or if the whole screen or dialog
 * is gone.
 */
function notePlace(element: HTMLElement) {
  const part = element.closest('main, [role=dialog]')
  // No fields, which would open a phone's keyboard.
  const stops = () => [...part?.querySelectorAll<HTMLElement>('a, button') ?? []]
  const before = stops().filter((stop) => stop.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING)
  const parents = parentsOf(element.parentElement)
  return () => {
    if (document.activeElement !== document.body || part?.isConnected === false) return
    const place = stops().indexOf(before.findLast((stop) => stop.isConnected)!) + 1
    const [earlier, later] = [stops().slice(0, place), stops().slice(place)]
    const home = parents.find((parent) => parent.isConnected)
    const next = [element, ...later.filter((stop) => home?.contains(stop)), ...later, ...earlier.reverse()].find((stop) => {
      stop.focus({ preventScroll: true })
      return document.activeElement === stop
    })
    // Scrolls to the element for keyboard users. After a click or tap the page doesn't move.
    if (next?.matches(':focus-visible:not([data-pressed])')) next.scrollIntoView({ block: 'nearest' })
  }
}

const focused = () => document.activeElement as HTMLElement

/** Keeps the focus when the focused element is removed, moved or disabled for a while, and gives it back when a dialog closes. */
export function keepFocus() {
  let last = focused()
  let goBack = () => {}
  /** Goes back to the page if one dialog has led to the next. */
  let leaveDialogs = () => {}
  focusNotes.take = () => {
    const opener = focused()
    const goToOpener = notePlace(opener)
    if (opener !== document.body && !opener.closest('[role=dialog]')) leaveDialogs = goToOpener
    return () => {
      goToOpener()
      if (document.querySelector('[role=dialog]')) return
      leaveDialogs()
      leaveDialogs = () => {}
    }
  }
  document.addEventListener('focusin', () => {
    last = focused()
    goBack = notePlace(last)
  })
  // The user has left the element. In a timeout, so that the observer below still knows a removed element.
  document.addEventListener('focusout', () => setTimeout(() => { if (focused() === document.body && !last.matches(':disabled')) goBack = () => {} }))
  // Elements that are moved on the page are removed first, too.
  const isLost = ({ target, type, removedNodes }: MutationRecord) =>
    (type === 'attributes' ? [target] : [...removedNodes]).some((node) => node.contains(last))
  new MutationObserver((changes) => { if (changes.some(isLost) && !last.matches(':disabled')) goBack() })
    .observe(document.body, { childList: true, subtree: true, attributeFilter: ['disabled'] })
}
