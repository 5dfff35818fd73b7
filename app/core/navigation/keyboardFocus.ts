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

const addButton = '.bd-btn-dashed, :not(main):has(> .bd-btn-dashed)'

/**
 * A row that is moved on the page keeps the focus, and when it goes, what follows it takes the focus: the next row, or the button below the
 * list. What was added takes it from the dashed button whose place it has.
 */
export function keepFocusInLists() {
  let last: Element | null
  document.addEventListener('focusin', () => { last = document.activeElement })
  // Later: what leaves the page loses the focus, too.
  document.addEventListener('focusout', () => setTimeout(() => { last = document.activeElement }))
  new MutationObserver((changes) => {
    if (!last || document.activeElement !== document.body) return
    const isRow = (node: Node) => node instanceof Element && node.matches('li, tr') && node.contains(last)
    // It may go together with the dialog that it opened.
    const isAdding = (node: Node) => !last!.isConnected && node instanceof Element && node.matches(addButton)
    const index = changes.findIndex(({ removedNodes }) => [...removedNodes].some((node) => isRow(node) || isAdding(node)))
    if (index < 0) return
    if (last.isConnected) return (last as HTMLElement).focus()
    const { target, removedNodes: [gone] } = changes[index]
    const added = isAdding(gone) && changes.flatMap(({ addedNodes }) => [...addedNodes]).find(({ parentNode }) => parentNode === target)
    // What stood right behind the row may have gone with it.
    const next = added || changes.slice(index).find(({ nextSibling }) => nextSibling?.isConnected)?.nextSibling
    if (!next) return
    const around = [...next.parentElement!.closest('main, [role=dialog]')?.querySelectorAll<HTMLElement>('a, button') ?? []]
    const behind = around.filter((element) => next.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING)
    // Where nothing follows, what stands before it; what can't take the focus is passed over.
    for (const element of [...behind, ...around.reverse()]) {
      element.focus()
      if (document.activeElement === element) return
    }
  }).observe(document.body, { childList: true, subtree: true })
}
