/** The number in a typed text: $ 1,250.50 gives 1250.5. A sign falls away; without a digit there is none. */
export function fixNumeric<T>(value: T): Exclude<T, string> | number | null {
  if (typeof value !== 'string') return value as Exclude<T, string>
  const [whole, ...decimals] = value.replace(/[^\d.]/g, '').split('.')
  const digits = `${whole}.${decimals.join('')}`
  return digits === '.' ? null : Number(digits)
}
