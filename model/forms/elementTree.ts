import { ElementType } from './elementType'
import type { FormElement } from './formElement'

type Root = FormElement | null | undefined
type Id = string | number | null | undefined

/** Yields the path from the root to each node of the tree. A node comes before its children. */
export function* walk(root: Root, above: FormElement[] = []): Generator<FormElement[]> {
  if (!root) return
  const path = [...above, root]
  yield path
  for (const child of root.children ?? []) yield* walk(child, path)
}

export const allElements = (root: Root): FormElement[] => (root ? [root, ...(root.children ?? []).flatMap(allElements)] : [])

/** Returns the path from the root to an element. New elements all have the id 0, so the object itself is compared first. */
export function pathTo(root: Root, element: FormElement | Id) {
  const wanted = typeof element === 'object' ? element?.id : element
  const paths = [...walk(root)]
  return paths.find((path) => path.at(-1) === element)
    ?? paths.find((path) => wanted && String(path.at(-1)!.id) === String(wanted))
}

export const getElementById = (root: Root, id: Id) => pathTo(root, id)?.at(-1)
export const getElementIdsToRoot = (root: Root, id: Id) => pathTo(root, id)?.map((element) => element.id) ?? []

/** Returns the template that an id belongs to: the element itself when it is a template, or else its parent. */
export function getFormElementFromId(root: Root, id: Id) {
  const [element, parent] = pathTo(root, id)?.toReversed() ?? []
  return element?.__type === ElementType.Form || element?.__type === ElementType.Project ? element : parent
}

/** Returns the child of the element `id` that has this value as its answer. */
export const getInfoByValue = (root: Root, id: Id, value: unknown) =>
  getElementById(root, id)?.children?.find((child) => child.value === value)

/** Creates the root of a document's design. */
export const newDesign = (child?: FormElement): FormElement => ({ __type: ElementType.Project, children: child ? [child] : [] })

/** Returns whether the design is a single section, alone or inside the root of a document. */
export function isSection(root: Root) {
  const only = root?.__type === ElementType.Project && root.children?.length === 1 ? root.children[0] : root
  return only?.__type === ElementType.Section
}

/** Removes all ids, so that the server gives new ones to new and copied elements. */
export function clearAllElementIds(root: Root) {
  for (const element of allElements(root)) element.id = 0
}

export function addElement(parent: FormElement, element: FormElement) {
  clearAllElementIds(element)
  parent.children ??= []
  parent.children.push(element)
  return element
}

/** Removes an element other than the root, and returns whether it was found. */
export function removeElement(root: Root, element: FormElement) {
  const siblings = allElements(root).find((parent) => parent.children?.includes(element))?.children
  siblings?.splice(siblings.indexOf(element), 1)
  return !!siblings
}

/** Returns the name for lists. A document with a single template has the name of this template. */
export const getElementName = (element: Root) =>
  (element?.__type === ElementType.Project && element.children?.length === 1 ? element.children[0] : element)?.name

/** Returns the last section or template of a design, the innermost one; without any, the root. */
export function lastSection(root: Root): Root {
  const child = root?.children?.findLast(({ __type }) => __type <= ElementType.Form)
  return child ? lastSection(child) : root
}

/** Returns the name itself, or with _1, _2 ... behind it when it is taken. */
export function generateUniqueName(isTaken: (name: string) => boolean, name: string) {
  for (let number = 0; number < 1000; number++) {
    const candidate = number ? `${name}_${number}` : name
    if (!isTaken(candidate)) return candidate
  }
  return name
}

/** Returns the name, with a number behind it when an element of the design already has this name. */
export function validateUniqueName(root: Root, name: string) {
  const taken = new Set(allElements(root).map((element) => element.name ?? ''))
  return generateUniqueName((candidate) => taken.has(candidate), name)
}
