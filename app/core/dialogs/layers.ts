let last = 999_999

/** The stacking order of whatever comes to the front: later lies above earlier. */
export const nextLayer = () => ++last

/** The layer of what an element stands in; 0 for the page itself. */
export const layerOf = (element: EventTarget | null) =>
  Number(element instanceof Element && element.closest<HTMLElement>('[data-layer]')?.dataset.layer || 0)
