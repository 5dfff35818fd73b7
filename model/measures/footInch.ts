/** What the foot, inch and fraction keys make of a length. They change the last number of a formula, or a whole field. */

export function getValueSplit(formula: string): [before: string, last: string] {
  const start = formula.search(/[^-+*/]*$/)
  return [formula.slice(0, start), formula.slice(start)]
}

/** 5 is 5' and a blank, ready for the inches; 5' 6 is 5' 6". */
export function appendUnit(length: string, mark: "'" | '"') {
  if (!length.trim()) return length
  if (mark === "'") {
    const bare = length.replace(/" *$/, '')
    return `${/ft|'/.test(bare) ? bare.trimEnd() : `${bare.trimEnd()}'`} `
  }
  const bare = length.replace(/' *$/, '')
  return /in|"/.test(bare) ? bare : `${bare.trimEnd()}"`
}

/** 3" is 3 and a blank, ready for the fraction; 3 1 is 3 1/. */
export function appendFraction(length: string) {
  if (!length) return '1'
  const bare = length.replaceAll('"', ' ')
  return /\d$/.test(bare) ? `${bare}/` : bare
}
