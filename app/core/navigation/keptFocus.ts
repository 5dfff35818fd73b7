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

/**
 * What follows takes the focus when the element that had it leaves the page: after a row the next one, or the button below the list, and
 * else what was put in its place. What is moved keeps it. Screens and dialogs that end see to it themselves.
 */
export function keepFocus() {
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
    const around = [...next.parentElement!.closest(places)?.querySelectorAll<HTMLElement>('a, button') ?? []]
    const behind = around.filter((element) => element === next || next.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING)
    // Where nothing follows, what stands before it; what can't take the focus is passed over.
    for (const element of [...behind, ...around.reverse()]) {
      element.focus({ preventScroll: true })
      if (document.activeElement !== element) continue
      // Under a finger the page stays where it is.
      if (element.matches(':focus-visible:not([data-pressed])')) element.scrollIntoView({ block: 'nearest' })
      return
    }
  }).observe(document.body, { childList: true, subtree: true, attributeFilter: ['disabled'] })
}
