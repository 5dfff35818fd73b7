let last = 999_999

/** The stacking order of whatever comes to the front: later lies above earlier. */
export const nextLayer = () => ++last
