import { allElements, pathTo, walk } from './elementTree'
import type { FormElement } from './formElement'

type Root = FormElement | null | undefined
type Path = (number | null | undefined)[] | undefined

const compare = (a: number, b: number) => Number(a > b) - Number(a < b)

/** Returns the children in the order in which they are shown. Children without an `order` come last. */
export const getSortedChildren = (element: Root) =>
  (element?.children ?? []).toSorted((a, b) => compare(a.order ?? Infinity, b.order ?? Infinity))

/** Returns an element and everything in it, in the order in which they are shown. */
export const elementsInOrder = (element: FormElement): FormElement[] => [element, ...getSortedChildren(element).flatMap(elementsInOrder)]

/** Gives elements without an `order` the place after the siblings that are stored before them. */
export function fixChildrenOrder(root: Root) {
  for (const { children } of allElements(root)) {
    let highest = 0
    for (const child of children ?? []) highest = Math.max(highest, child.order ??= highest + 1)
  }
}

/** Finds the two siblings that change places. At the end of its list, an element moves its parent instead. */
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

/** Compares two elements by the orders on their paths from the root. Elements without a path come first. */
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
