// Functions for the foot, inch and fraction keys, which change the last number of a formula, or a whole field.

/** Splits a formula before its last number. */
export function getValueSplit(formula: string): [before: string, last: string] {
  const start = formula.search(/[^-+*/]*$/)
  return [formula.slice(0, start), formula.slice(start)]
}

/** Adds a foot or inch mark: 5 becomes 5' and a space, ready for the inches; 5' 6 becomes 5' 6". */
export function appendUnit(length: string, mark: "'" | '"') {
  if (!length.trim()) return length
  if (mark === "'") {
    const bare = length.replace(/" *$/, '')
    return `${/ft|'/.test(bare) ? bare.trimEnd() : `${bare.trimEnd()}'`} `
  }
  const bare = length.replace(/' *$/, '')
  return /in|"/.test(bare) ? bare : `${bare.trimEnd()}"`
}

/** Adds a fraction: 3" gets a space, ready for the numerator; 3" 1 becomes 3" 1/. In an area, 3 1/2 without the mark would be feet. */
export function appendFraction(length: string) {
  if (!length) return '1'
  return /\d$/.test(length) ? `${length}/` : length.replace(/" *$/, '" ')
}
