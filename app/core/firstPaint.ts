let frame: Promise<unknown> = Promise.resolve()

/** Bar and menu show their texts before anything else asks for the line or the processor. */
export const framePainted = () => frame

export function paintFrameFirst(mounted: Promise<unknown>) {
  frame = mounted.then(() => new Promise((done) => {
    requestAnimationFrame(() => setTimeout(done))
    // A tab in the background paints nothing.
    setTimeout(done, 100)
  }))
}
