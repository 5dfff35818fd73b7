/** Converts an amount to whole cents: only whole cents add up exactly. */
export const toCents = (amount: number | null | undefined) => roundCents((amount ?? 0) * 100)

export const toAmount = (cents: number) => cents / 100

/** Rounds halves up, even where floating-point numbers fall just short of the half: 1.005 * 100 gives 100.49999999999999. */
export const roundCents = (cents: number) => Math.floor(cents + 0.5 + Math.abs(cents) * 4e-15)
