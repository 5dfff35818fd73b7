import { focusNotes } from '../dialogs/dialogs'

/**
 * Safari gives no button or link the focus that is pressed, and then draws a ring around whatever a script gives it, such as the title of
 * each screen. As in other browsers, none is drawn after a press, but around what one types into.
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

/** Where the focus goes on from a place: there or behind it, else before it, but in no field, which would bring up a phone's keyboard. */
function placesAround(place: Node) {
  const around = [...place.parentElement?.closest(places)?.querySelectorAll<HTMLElement>('a, button') ?? []]
  const index = around.findIndex((stop) => stop === place || place.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING)
  return [...around.slice(index), ...around.slice(0, index).reverse()]
}

/** The first of these that can takes the focus, unless something has it already. */
const goOnAt = (stops: HTMLElement[]) => stops.find((stop) => {
  if (document.activeElement === document.body) stop.focus({ preventScroll: true })
  return document.activeElement !== document.body
})

/** On the page, when the first of the dialogs was opened that followed each other. */
let below: HTMLElement[] = []

/** Whoever opened a dialog goes on where they were, or behind it when that is gone or disabled now. */
function noteFocus() {
  const before = document.activeElement as HTMLElement
  const around = [before, ...placesAround(before)]
  if (before !== document.body && !before.closest('[role=dialog]')) below = around
  return () => {
    goOnAt([before])
    // Later: what was just put in its place comes first.
    setTimeout(() => {
      goOnAt([...around, ...below])
      if (!document.querySelector('[role=dialog]')) below = []
    })
  }
}

/**
 * What follows takes the focus when the element that had it leaves the page: after a row the next one, or the button below the list, and
 * else what was put in its place. What is moved keeps it. Dialogs that end give it back, and screens see to it themselves.
 */
export function keepFocus() {
  focusNotes.take = noteFocus
  let last: Element | null
  document.addEventListener('focusin', () => { last = document.activeElement })
  // Later: what leaves the page loses the focus, too. A button that is disabled while it works gets it back.
  document.addEventListener('focusout', () => setTimeout(() => { if (!last?.matches(':disabled')) last = document.activeElement }))
  new MutationObserver((changes) => {
    if (!last || document.activeElement !== document.body) return
    if (changes.some(({ type, target }) => type === 'attributes' && target.contains(last))) return (last as HTMLElement).focus({ preventScroll: true })
    // A dashed button may go together with the dialog that it opened.
    const isAdding = (node: Node) => !last!.isConnected && node instanceof Element && node.matches(addButton)
    const index = changes.findIndex(({ target, removedNodes }) =>
      target.isConnected && (target as Element).closest(places) && [...removedNodes].some((node) => node.contains(last) || isAdding(node)))
    if (index < 0) return
    if (last.isConnected) return (last as HTMLElement).focus()
    const { target, removedNodes } = changes[index]
    const isRow = [...removedNodes].some((node) => node instanceof Element && node.matches('li, tr, .row'))
    const added = !isRow && changes.flatMap(({ addedNodes }) => [...addedNodes]).find(({ parentNode }) => parentNode === target)
    // What stood right behind may have gone with it.
    const next = added || changes.slice(index).find(({ nextSibling }) => nextSibling?.isConnected)?.nextSibling
    if (!next) return
    const element = goOnAt(placesAround(next))
    // Under a finger the page stays where it is.
    if (element?.matches(':focus-visible:not([data-pressed])')) element.scrollIntoView({ block: 'nearest' })
  }).observe(document.body, { childList: true, subtree: true, attributeFilter: ['disabled'] })
}
