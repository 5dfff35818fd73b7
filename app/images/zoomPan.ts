import Panzoom from '@panzoom/panzoom'

/**
 * Lets the user zoom with two fingers, the mouse wheel or a double click. Another double click resets the zoom.
 * `zoomed` is called with the current scale. Returns a function that ends the zooming.
 */
export function zoomPan(element: HTMLElement, zoomed: (scale: number) => void) {
  const view = Panzoom(element, { minScale: 1, maxScale: 8, panOnlyWhenZoomed: true, step: 0.5 })
  const reportScale = () => zoomed(view.getScale())
  const press = (event: MouseEvent) => (view.getScale() > 1 ? view.reset() : view.zoomToPoint(2.5, event, { animate: true }))
  const frame = element.parentElement!
  frame.addEventListener('wheel', view.zoomWithWheel, { passive: false })
  frame.addEventListener('dblclick', press)
  element.addEventListener('panzoomchange', reportScale)
  return () => {
    frame.removeEventListener('wheel', view.zoomWithWheel)
    frame.removeEventListener('dblclick', press)
    element.removeEventListener('panzoomchange', reportScale)
    view.destroy()
  }
}
