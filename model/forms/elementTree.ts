import { ElementType } from './elementType'
import type { FormElement } from './formElement'

type Root = FormElement | null | undefined
type Id = string | number | null | undefined

/** The nodes from the root down to each node of the tree, each node before its children. */
export function* walk(root: Root, above: FormElement[] = []): Generator<FormElement[]> {
  if (!root) return
  const path = [...above, root]
  yield path
  for (const child of root.children ?? []) yield* walk(child, path)
}

export const allElements = (root: Root): FormElement[] => (root ? [root, ...(root.children ?? []).flatMap(allElements)] : [])

/** The way to an element. Elements that are not stored yet share the id 0, so only the object itself tells them apart. */
export function pathTo(root: Root, element: FormElement | Id) {
  const wanted = typeof element === 'object' ? element?.id : element
  const paths = [...walk(root)]
  return paths.find((path) => path.at(-1) === element)
    ?? paths.find((path) => wanted && String(path.at(-1)!.id) === String(wanted))
}

export const getElementById = (root: Root, id: Id) => pathTo(root, id)?.at(-1)
export const getElementIdsToRoot = (root: Root, id: Id) => pathTo(root, id)?.map((element) => element.id) ?? []

/** The template that an element belongs to: itself, or the node above its question. */
export function getFormElementFromId(root: Root, id: Id) {
  const [element, parent] = pathTo(root, id)?.toReversed() ?? []
  return element?.__type === ElementType.Form || element?.__type === ElementType.Project ? element : parent
}

/** The part of an element whose answer is this value. */
export const getInfoByValue = (root: Root, id: Id, value: unknown) =>
  getElementById(root, id)?.children?.find((child) => child.value === value)

/** The root of a document's design. */
export const newDesign = (child?: FormElement): FormElement => ({ __type: ElementType.Project, children: child ? [child] : [] })

/** Whether the design is one section, which groups lines under a name: by itself, or in the frame of a document. */
export function isSection(root: Root) {
  const only = root?.__type === ElementType.Project && root.children?.length === 1 ? root.children[0] : root
  return only?.__type === ElementType.Section
}

/** Ids are given by the server: what is new or copied has none. */
export function clearAllElementIds(root: Root) {
  for (const element of allElements(root)) element.id = 0
}

export function addElement(parent: FormElement, element: FormElement) {
  clearAllElementIds(element)
  parent.children ??= []
  parent.children.push(element)
  return element
}

/** Whether it was there. The root stays. */
export function removeElement(root: Root, element: FormElement) {
  const siblings = allElements(root).find((parent) => parent.children?.includes(element))?.children
  siblings?.splice(siblings.indexOf(element), 1)
  return !!siblings
}

/** What a list shows: a document with one template bears its name. */
export const getElementName = (element: Root) =>
  (element?.__type === ElementType.Project && element.children?.length === 1 ? element.children[0] : element)?.name

/** The section or template at the end of the stored lists. */
export function lastSection(root: Root): Root {
  const child = root?.children?.findLast(({ __type }) => __type <= ElementType.Form)
  return child ? lastSection(child) : root
}

/** The name itself, or with _1, _2 ... behind it when it is taken. */
export function generateUniqueName(isTaken: (name: string) => boolean, name: string) {
  for (let number = 0; number < 1000; number++) {
    const candidate = number ? `${name}_${number}` : name
    if (!isTaken(candidate)) return candidate
  }
  return name
}

/** A name that no element of the design has. */
export function validateUniqueName(root: Root, name: string) {
  const taken = new Set(allElements(root).map((element) => element.name ?? ''))
  return generateUniqueName((candidate) => taken.has(candidate), name)
}
