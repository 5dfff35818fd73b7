let frame: Promise<unknown> = Promise.resolve()

/** Resolves when bar and menu are painted. Everything else waits for it, so that they show first on a slow phone. */
export const framePainted = () => frame

export function paintFrameFirst(mounted: Promise<unknown>) {
  frame = mounted.then(() => new Promise((done) => {
    requestAnimationFrame(() => setTimeout(done))
    // A tab in the background paints nothing.
    setTimeout(done, 100)
  }))
}
