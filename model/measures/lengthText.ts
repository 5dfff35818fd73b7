import { meterToInch } from './conversions'

/** Writes a part of an inch as a fraction, rounded down to the denominator (a power of two): 0.75 is 3/4. */
export function simplifyFraction(value: number, denominator: number) {
  let numerator = Math.floor(value * denominator)
  while (numerator % 2 === 0 && denominator > 1) {
    numerator /= 2
    denominator /= 2
  }
  return `${numerator}/${denominator}`
}

function write(meters: number, denominator: number, leastFeet: number): string {
  if (meters < 0) return `-${write(-meters, denominator, leastFeet)}`
  const total = meterToInch(meters)
  const feet = total >= leastFeet * 12 ? Math.floor(total / 12) : 0
  const inches = Math.floor(total - feet * 12)
  const rest = total - feet * 12 - inches
  const inchText = [inches || '', rest >= 1 / denominator ? simplifyFraction(rest, denominator) : ''].join(' ').trim()
  return [feet && `${feet}'`, inchText && `${inchText}"`].filter(Boolean).join(' ') || '0"'
}

/** Formats a length as on a tape: 4' 11" or 3' 3 1/4"; under two feet in inches alone: 19 5/8". */
export const formatMeterToFootInch = (meters: number, denominator = 8) => write(meters, denominator, 2)

export const formatMeterToInch = (meters: number, denominator = 8) => write(meters, denominator, Infinity)

/** Returns the part of an inch that the functions above cut off. */
export function meterToFootInchFractionError(meters: number, denominator = 8) {
  const inches = meterToInch(Math.abs(meters))
  return inches - Math.floor(inches * denominator) / denominator
}

/** Returns the denominator for the inches of a length: 16 if sixteenths are exact, or else 8. */
export const denominatorOf = (meters: number) => (meterToFootInchFractionError(meters, 16) ? 8 : 16)
