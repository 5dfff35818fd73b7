/** Rounds halves up, even where floating-point numbers fall just short of the half: 1.005 * 100 gives 100.49999999999999. */
export function roundTo(value: number, decimals = 0) {
  const scale = 10 ** decimals
  return Math.round(Number((value * scale).toPrecision(15))) / scale
}

/** Adds commas to a number: 1234567.891 becomes 1,234,567.891 */
export function numberWithCommas(value: number | string) {
  const [whole, ...rest] = String(value).split('.')
  return [whole.replace(/\B(?=(\d{3})+$)/g, ','), ...rest].join('.')
}

/** Returns the number in a typed text: $ 1,250.50 gives 1250.5. Signs are ignored; a text without a digit gives null. */
export function fixNumeric<T>(value: T): Exclude<T, string> | number | null {
  if (typeof value !== 'string') return value as Exclude<T, string>
  const [whole, ...decimals] = value.replace(/[^\d.]/g, '').split('.')
  const digits = `${whole}.${decimals.join('')}`
  return digits === '.' ? null : Number(digits)
}
