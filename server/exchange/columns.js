import { monthOf } from '../../model/dates/monthOf.js'

// Spreadsheets write numbers and dates in the format of their computer. A single cell doesn't show whether 3,125 is three or three
// thousand, or whether 03/04 is in March, so the format is found by looking at the whole column.

/** Returns the decimal separator of a column. `comma` says whether it is a comma if no cell shows it. */
function decimalOf(texts, comma) {
  let hasPoint = false
  for (const text of texts) {
    const [number] = /\d[\d.,]*/.exec(text.replace(/(?<=\d)[\s'’](?=\d{3})/g, '')) ?? ['']
    const last = Math.max(number.lastIndexOf('.'), number.lastIndexOf(','))
    if (last < 0) continue
    const [sign, other] = number[last] === '.' ? ['.', ','] : [',', '.']
    if (number.indexOf(sign) < last) return other
    const isGroup = number.length - last === 4 && last <= 3 && number[0] !== '0'
    if (number.includes(other) || !isGroup) return sign
    hasPoint ||= sign === '.'
  }
  return comma && !hasPoint ? ',' : '.'
}

/** Maximum length of an amount. In cells with thousands of spaces, the search for an amount would take hours. */
const longest = 60

/** Returns a function that reads the amounts of a column: $1,234.50, 1 234,50 €, (12.00), $(12.00) and 12- */
export function amountReader(texts, { comma }) {
  const decimal = decimalOf(texts, comma)
  const group = decimal === '.' ? ',' : '.'
  const number = new RegExp(`^(\\d*|\\d{1,3}([${group}\\s'’]\\d{3})+)(\\${decimal}\\d*)?$`)
  return (text) => {
    if (text.length > longest) return undefined
    // Excel's formats for money write a dash for 0.
    if (/^[\p{Sc}\s]*-[\p{Sc}\s]*$/u.test(text)) return 0
    const [, before, digits, after] = /^([^\d.,]*)([\d.,'’\s]*\d[.,]?)([^\d.,]*)$/u.exec(text) ?? []
    const isAmount = digits && /^[(+−–-]?\s*\p{L}{0,3}\s*\p{Sc}?\s*[(+−–-]?\s*$/u.test(before) && /^\s*(\p{L}{0,3}\p{Sc}\s?\p{L}{0,3}|\p{L}{3})?\s*[)−–-]?$/u.test(after)
    if (!isAmount || !number.test(digits)) return undefined
    const value = Number(digits.replace(/[\s'’]/g, '').replaceAll(group, '').replace(decimal, '.'))
    // The dash of 12,- stands for the cents.
    return /[(−–-]/.test(before + (/\d$/.test(digits) ? after : '')) && value ? -value : value
  }
}

const spent = /d[eé]bit|withdraw|spent|expense|charges|outflow|(paid|money) out|retrait|sortie|d[eé]pense|cargo|retiro|egreso|gasto/i
const received = /cr[eé]dit|dep[oó]sit|received|income|inflow|d[eé]p[oô]t|(paid|money) in|entr[eé]e|re[cç]u|revenu|abono|ingreso/i
/**
 * Banks can have one column for money spent and one for money received. Returns by what the amounts of each column are multiplied, so that
 * money spent is negative. Without names of columns and without signs, the first of two is the money spent. Other columns stay as they are.
 */
export function signsOf(columns, names) {
  const isPlain = !names && columns.length === 2 && columns.flat().every((amount) => amount > 0)
  const spentAt = isPlain ? 0 : names?.findIndex((name) => spent.test(name) && !received.test(name)) ?? -1
  return columns.map((amounts, i) => {
    if (spentAt < 0) return 1
    // Some banks write a minus sign before all amounts of such a column, others only before those that are taken back.
    const hasMinus = amounts.filter((amount) => amount < 0).length > amounts.length / 2
    return hasMinus === (i === spentAt) ? 1 : -1
  })
}

const yearOf = (text) => (text.length > 2 ? Number(text) : Number(text) + (Number(text) < 70 ? 2000 : 1900))

/** Returns year, month and day of a date. For dates like 03/04/2026, `pair` has the two numbers of which either can be the month. */
function partsOf(text) {
  let [all, year, month, day] = /^(\d{4})[-/.](\d\d?)[-/.](\d\d?)(?!\d)/.exec(text) ?? /^(\d{4})(\d\d)(\d\d)(?!\d)/.exec(text) ?? []
  if (all) return { year, month, day }
  let pair
  [all, ...pair] = /^(\d\d?)[-/. ](\d\d?)[-/. ](\d{4}|\d\d)(?!\d)/.exec(text) ?? []
  if (all) return { pair: pair.slice(0, 2).map(Number), year: pair[2] }
  let name
  [all, day, name, year] = /^(?:\p{L}+\.?,? )?(\d\d?)(?:er)?[-. ]+(?:de )?(\p{L}{3,})\.?,?[- ]+(?:de )?(\d{4}|\d\d)(?!\d)/u.exec(text) ?? []
  if (!all) [all, name, day, year] = /^(?:\p{L}+,? )?(\p{L}{3,})\.? (\d\d?)(?:st|nd|rd|th)?,? (\d{4})(?!\d)/u.exec(text) ?? []
  return all ? { year, month: monthOf(name), day } : undefined
}

/**
 * Returns a function that reads the dates of a column, as clock times without a zone: 2026-03-01T14:30:00. Noon if there is no time.
 * `monthFirst` says whether 3/4 is March 4 if no date shows it. Lists contain what has happened, so a reading with later dates is wrong.
 */
export function dateReader(texts, { monthFirst }) {
  const dates = texts.map(partsOf).filter((parts) => parts?.pair)
  const tomorrow = Date.now() + 86_400_000
  const isLater = (place) => dates.some(({ pair, year }) => Date.UTC(yearOf(year), pair[1 - place] - 1, pair[place]) > tomorrow)
  const usual = monthFirst ? 1 : 0
  // The place of the day in each pair.
  const dayAt = [0, 1].find((place) => dates.some(({ pair }) => pair[place] > 12))
    ?? (isLater(usual) && !isLater(1 - usual) ? 1 - usual : usual)
  return (text) => {
    const parts = partsOf(text)
    if (!parts) return undefined
    const [day, month] = parts.pair ? [parts.pair[dayAt], parts.pair[1 - dayAt]] : [parts.day, parts.month]
    const date = [yearOf(parts.year), month, day].map((part) => String(part).padStart(2, '0')).join('-')
    const [, hour = '12', minute = '00', half] = /(?<!\d)(\d\d?):(\d\d)(?::\d\d)?\s*([ap])?/i.exec(text) ?? []
    const hours = half ? Number(hour) % 12 + (/p/i.test(half) ? 12 : 0) : Number(hour)
    const clock = `${date}T${String(hours).padStart(2, '0')}:${minute}:00`
    const time = Date.parse(`${clock}Z`)
    return time && new Date(time).toISOString().startsWith(date) ? clock : undefined
  }
}
