import { allElements, pathTo, walk } from './elementTree'
import type { FormElement } from './formElement'

type Root = FormElement | null | undefined
type Path = (number | null | undefined)[] | undefined

const compare = (a: number, b: number) => Number(a > b) - Number(a < b)

/** As they are shown: those without an order last. */
export const getSortedChildren = (element: Root) =>
  (element?.children ?? []).toSorted((a, b) => compare(a.order ?? Infinity, b.order ?? Infinity))

/** All of them, as they are shown. */
export const elementsInOrder = (element: FormElement): FormElement[] => [element, ...getSortedChildren(element).flatMap(elementsInOrder)]

/** Gives a place to the elements that have none, behind the siblings that are stored before them. */
export function fixChildrenOrder(root: Root) {
  for (const { children } of allElements(root)) {
    let highest = 0
    for (const child of children ?? []) highest = Math.max(highest, child.order ??= highest + 1)
  }
}

/** The two siblings that change places. At the end of its list an element takes its parent along. */
function swapped(root: Root, element: FormElement, delta: number) {
  const path = pathTo(root, element) ?? []
  for (let level = path.length - 1; level > 0; level--) {
    const siblings = getSortedChildren(path[level - 1])
    const other = siblings[siblings.indexOf(path[level]) + delta]
    if (other) return [path[level], other]
  }
}

export const canMoveElement = (root: Root, element: FormElement, delta: -1 | 1) => !!swapped(root, element, delta)

export function moveElement(root: Root, element: FormElement, delta: -1 | 1) {
  fixChildrenOrder(root)
  const [one, other] = swapped(root, element, delta) ?? []
  if (one && other) [one.order, other.order] = [other.order, one.order]
}

/** Which of two elements stands first, by the orders on the way to them. What has no way comes before all others. */
export function compareList(a: Path, b: Path) {
  if (!a || !b) return Number(!!a) - Number(!!b)
  const fork = a.findIndex((order, level) => order !== b[level])
  return fork < 0 || fork >= b.length ? compare(a.length, b.length) : compare(a[fork] ?? -Infinity, b[fork] ?? -Infinity)
}

interface Line { productId?: number | null, elementId?: number | null, order?: number | null }

/**
 * Puts the lines of a document in the order of its design, in place: first those outside every section, then each element's
 * header (product 0) with its lines.
 */
export function sortItems<Lines extends Line[] | null | undefined>(root: Root, lines: Lines) {
  fixChildrenOrder(root)
  const paths = new Map([...walk(root)].map((path) => [path.at(-1)!.id, path.map((element) => element.order)]))
  const isHeader = (line: Line) => line.productId === 0
  const wayTo = ({ elementId }: Line) => (elementId ? paths.get(elementId) ?? [] : undefined)
  lines?.sort((a, b) =>
    Number(isHeader(a) || !!a.elementId) - Number(isHeader(b) || !!b.elementId)
    || compareList(wayTo(a), wayTo(b))
    || Number(isHeader(b)) - Number(isHeader(a))
    || compare(a.order ?? 0, b.order ?? 0))
  return lines
}
