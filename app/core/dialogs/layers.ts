let last = 999_999

/** Returns the z-index for something that opens above everything else. */
export const nextLayer = () => ++last

/** Returns the layer of the dialog, message or overlay around an element; 0 for elements of the page itself. */
export const layerOf = (element: EventTarget | null) =>
  Number(element instanceof Element && element.closest<HTMLElement>('[data-layer]')?.dataset.layer || 0)
