import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { parentPort, workerData } from 'node:worker_threads'
import { parse } from 'csv-parse/sync'
import { amountReader, dateReader, signsOf } from './columns.js'

/** The reason why a file can't be read, which is the key of a text, and the place of the problem. */
class Fault {
  constructor(why, more) { Object.assign(this, { why, ...more }) }
}

/** The characters of the bytes 80 to 9F in Windows-1252. The TextDecoder of many Node versions makes control characters of them. */
const special = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8DŽ\x8F\x90‘’“”•–—˜™š›œ\x9DžŸ'

/** Decodes a file: UTF-16 if it begins with a byte order mark, else UTF-8, or Windows-1252 if it isn't valid UTF-8. */
function textOf(bytes) {
  const mark = bytes.subarray(0, 2).toString('hex')
  if (mark === 'fffe' || mark === 'feff') return new TextDecoder(mark === 'fffe' ? 'utf-16le' : 'utf-16be').decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return bytes.toString('latin1').replace(/[\x80-\x9F]/g, (letter) => special[letter.charCodeAt(0) - 0x80])
  }
}

/** Options of the CSV parser. Cells may contain quotation marks: 12" board. An endless line is refused, as reading it takes minutes. */
const usual = { relax_quotes: true, relax_column_count: true, max_record_size: 250_000 }
const maxColumns = 1000
/** Maximum number of lines, empty ones included. Only two businesses can import at the same time, and others wait for them. */
const maxLines = 200_000

const letters = (text) => text.toLowerCase().replace(/[^\p{L}\d]/gu, '')
const columnNames = new Set(workerData.columnNames.map(letters))

/** Returns the index of the line with two known names of columns, or -1. The lines above are titles if they have fewer cells filled. */
function headingsOf(lines) {
  const filled = (line) => line.filter(Boolean).length
  return lines.slice(0, 10).findIndex((line, i) => line.filter((cell) => columnNames.has(letters(cell))).length > 1
    && lines.slice(0, i).every((title) => filled(title) < filled(line)))
}

/** Returns the index of the first line of a list: the one with the names of the columns, or else the first that isn't empty. */
function firstOf(lines) {
  const headings = headingsOf(lines)
  return headings < 0 ? lines.findIndex((line) => line.some(Boolean)) : headings
}

/** Returns the separator that shows names of columns, or else splits the first lines into the same number of cells. */
function separatorOf(text) {
  const [best] = [',', ';', '\t', '|'].map((delimiter) => {
    let lines = []
    // Errors are ignored here, and reported when the whole file is read.
    try { lines = parse(text, { ...usual, delimiter, to: 20 }) } catch {}
    const lengths = lines.slice(firstOf(lines)).map(({ length }) => length)
    const [first = 1] = lengths
    return { delimiter, named: headingsOf(lines) >= 0, alike: first > 1 ? lengths.filter((length) => length === first).length : 0, first }
  }).sort((one, other) => other.named - one.named || other.alike - one.alike || other.first - one.first)
  return best.delimiter
}

/** Trims a cell, and removes the apostrophe that exported files have before texts that begin like a formula. */
const cellOf = (text) => text.trim().replace(/^'(?=[=+\-@])/, '')

function read({ path, most }) {
  const bytes = readFileSync(path)
  // Some programs name the separator for Excel in a line of its own, which Excel doesn't show.
  const text = textOf(bytes).replace(/^sep=.\r?\n/i, '')
  if (!text.trim() || /[\0-\x08\x0e-\x1f]/.test(text)) throw new Fault('noList')
  const delimiter = separatorOf(text)
  let lines
  try {
    lines = parse(text, { ...usual, delimiter, to: most })
  } catch (failure) {
    throw text.includes('"') ? new Fault('openQuote', { line: failure.records + 1 }) : new Fault('noList')
  }
  if (lines.some(({ length }) => length > maxColumns)) throw new Fault('noList')
  lines = lines.map((line) => line.map(cellOf))
  return { bytes, delimiter, lines, first: firstOf(lines) }
}

const isJson = (text) => {
  try {
    return !!JSON.parse(text)
  } catch {
    return false
  }
}

/** Banks also list the balance of the account, in lines without an amount. */
const balance = /\b(balance|solde|saldo)\b/i

const unreadable = { amount: 'noAmount', date: 'noDate', json: 'noJson' }

/** Reads and checks all lines. `columns` say where each type of column is, how it is read, and how long or large its values may be. */
function rowsOf({ columns, header, isEnglish, monthFirst, ...file }) {
  const { bytes, delimiter, first, lines } = read({ ...file, most: maxLines + 1 })
  if (lines.length > maxLines) throw new Fault('tooLarge')
  const textIn = (line, { as, places, instead }) => {
    const textsAt = (places) => places.map((place) => line[place]).filter(Boolean)
    // A text can be spread over several columns, such as first and last name.
    if (as === 'text') return textsAt(places).join(' ') || textsAt(instead).at(0) || ''
    // Money spent and received can have one column each, with 0 or nothing in the other one. A line with two amounts is refused with both.
    const amounts = as === 'amount' ? textsAt(places).filter((text) => /[1-9]/.test(text)) : []
    return amounts.join(' / ') || textsAt(places).at(0) || ''
  }
  const readers = columns.map((column) => {
    const texts = (from) => lines.slice(from).map((line) => textIn(line, column)).filter(Boolean)
    if (column.as === 'amount') return amountReader(texts(first + 1), { comma: !isEnglish || delimiter === ';' })
    if (column.as === 'date') return dateReader(texts(first), { monthFirst })
    return (text) => (column.as === 'json' && !isJson(text) ? undefined : text)
  })
  // The first line usually has the names of the columns. If it looks like data, it is imported, too.
  const isData = ({ as, ...column }, i) => {
    const text = textIn(lines[first], column)
    return /\S@\S|\d{3}\D?\d{4}/.test(text) || ((as === 'amount' || as === 'date') && readers[i](text) !== undefined)
  }
  const start = header === false || columns.some(isData) ? first : first + 1
  const width = lines[first].length
  /** Returns the fewest cells that a line may have. Excel leaves out the last columns of 16 rows if they are empty in all of these rows. */
  const leastIn = (row) => Math.min(width, Math.max(...lines.slice(row - row % 16, row - row % 16 + 16).map(({ length }) => length)))

  const signs = columns.map(({ isSigned, places }, i) => (isSigned ? signsOf(
    places.map((place) => lines.slice(start).map((line) => readers[i](line[place] ?? '')).filter(Boolean)),
    start > first ? places.map((place) => lines[first][place]) : undefined,
  ) : []))
  const isBalance = (line) => columns.some((column) => column.isSigned && !/\d/.test(textIn(line, column)))
    && columns.some((column) => column.as === 'text' && balance.test(textIn(line, column)))

  const rows = lines.slice(start).flatMap((line, i) => {
    if (!line.some(Boolean) || isBalance(line)) return []
    const refuse = (why, more) => { throw new Fault(why, { line: start + i + 1, ...more }) }
    if (line.length < leastIn(start + i) || line.slice(width).some(Boolean)) refuse('otherWidth', { text: String(line.length), most: width })
    const values = columns.map((column, i) => {
      const { type, as, most, required } = column
      const text = textIn(line, column)
      if (!text) return required ? refuse('emptyCell', { type }) : null
      const read = readers[i](text)
      const value = read && signs[i][column.places.findIndex((place) => line[place] === text)] < 0 ? -read : read
      if (read === undefined || (as === 'amount' && Math.abs(value) > most)) refuse(unreadable[as], { type, text: text.slice(0, 80) })
      if (value.length > most) refuse('longCell', { type, most })
      return value
    })
    return [{ line: start + i + 1, values }]
  })
  return { file: createHash('sha256').update(bytes).digest('base64url'), rows }
}

try {
  const { columns } = workerData
  if (!columns) {
    const { first, lines } = read(workerData)
    parentPort.postMessage({ lines: lines.slice(first).filter((line) => line.some(Boolean)) })
  } else {
    const { file, rows } = rowsOf(workerData)
    parentPort.postMessage({ file, count: rows.length })
    // Sends the lines in batches, because receiving thousands at once would block the server.
    parentPort.on('message', (count) => parentPort.postMessage(rows.splice(0, count)))
  }
} catch (failure) {
  if (!(failure instanceof Fault)) throw failure
  parentPort.postMessage({ fault: { ...failure } })
}
