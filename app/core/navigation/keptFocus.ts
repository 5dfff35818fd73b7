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

const places = 'main, [role=dialog]'
const addButton = '.bd-btn-dashed, :not(main):has(> .bd-btn-dashed)'

/** Returns elements for the focus: those at and after a place, then those before it. No fields, which would open a phone's keyboard. */
function placesAround(place: Node) {
  const around = [...place.parentElement?.closest(places)?.querySelectorAll<HTMLElement>('a, button') ?? []]
  const index = around.findIndex((stop) => stop === place || place.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING)
  return [...around.slice(index), ...around.slice(0, index).reverse()]
}

/** Focuses the first of these elements that can take the focus, unless something has it already. */
const goOnAt = (stops: HTMLElement[]) => stops.find((stop) => {
  if (document.activeElement === document.body) stop.focus({ preventScroll: true })
  return document.activeElement !== document.body
})

/** If one dialog leads to the next: elements on the page, near the one that opened the first dialog. They get the focus in the end. */
let below: HTMLElement[] = []

/** Notes the focus when a dialog opens. The returned function gives it back, or to the next element if the old one is gone or disabled. */
function noteFocus() {
  const before = document.activeElement as HTMLElement
  const around = [before, ...placesAround(before)]
  if (before !== document.body && !before.closest('[role=dialog]')) below = around
  return () => {
    goOnAt([before])
    // In a timeout, so that an element that has just replaced the old one gets the focus first (see keepFocus).
    setTimeout(() => {
      goOnAt([...around, ...below])
      if (!document.querySelector('[role=dialog]')) below = []
    })
  }
}

/**
 * Moves the focus on when the focused element is removed from the page: from a row to the next row or the button below the list, else to
 * the element that replaced it. Elements that are only moved keep the focus. Closed dialogs and new screens set the focus themselves.
 */
export function keepFocus() {
  focusNotes.take = noteFocus
  let last: Element | null
  document.addEventListener('focusin', () => { last = document.activeElement })
  // In a timeout, so that the observer below still knows a removed element. A button that is disabled while it works gets the focus back.
  document.addEventListener('focusout', () => setTimeout(() => { if (!last?.matches(':disabled')) last = document.activeElement }))
  new MutationObserver((changes) => {
    if (!last || document.activeElement !== document.body) return
    if (changes.some(({ type, target }) => type === 'attributes' && target.contains(last))) return (last as HTMLElement).focus({ preventScroll: true })
    // The dashed button "add" may disappear together with the dialog that it opened.
    const isAdding = (node: Node) => !last!.isConnected && node instanceof Element && node.matches(addButton)
    const index = changes.findIndex(({ target, removedNodes }) =>
      target.isConnected && (target as Element).closest(places) && [...removedNodes].some((node) => node.contains(last) || isAdding(node)))
    if (index < 0) return
    if (last.isConnected) return (last as HTMLElement).focus()
    const { target, removedNodes } = changes[index]
    const isRow = [...removedNodes].some((node) => node instanceof Element && node.matches('li, tr, .row'))
    const added = !isRow && changes.flatMap(({ addedNodes }) => [...addedNodes]).find(({ parentNode }) => parentNode === target)
    // The element right after it may have been removed too.
    const next = added || changes.slice(index).find(({ nextSibling }) => nextSibling?.isConnected)?.nextSibling
    if (!next) return
    const element = goOnAt(placesAround(next))
    // Scrolls to the element for keyboard users. After a click or tap the page doesn't move.
    if (element?.matches(':focus-visible:not([data-pressed])')) element.scrollIntoView({ block: 'nearest' })
  }).observe(document.body, { childList: true, subtree: true, attributeFilter: ['disabled'] })
}
