/** To so many decimals, halves up. Binary dust is no part of a number: 1.005 is half a cent above one. */
export function roundTo(value: number, decimals = 0) {
  const scale = 10 ** decimals
  return Math.round(Number((value * scale).toPrecision(15))) / scale
}
