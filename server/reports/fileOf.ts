import { stringify, type Options } from 'csv-stringify/sync'
import { roundTo } from '../../model/measures/numbers'
import { reportColumns, wordOf, type Column } from '../../model/reports/reportColumns'
import type { ReportKind, ReportLine } from '../../model/reports/reports'
import type { DistanceUnit } from '../../model/mileages'
import texts from '../../model/texts.json'
import { clockIn } from '../core/days'
import type { Language } from '../core/texts'

interface Reader { language: Language, unit: DistanceUnit, timeZone?: string }

/** A spreadsheet runs what begins like a formula. */
export const harmless = (value: unknown) => (typeof value === 'string' && /^[=+\-@\t\r]/.test(value) ? `'${value}` : value)

const write = (key: string, language: Language, other = key) =>
  (texts as Record<string, Record<Language, string>>)[key]?.[language] ?? other
export const statusText = (status: string, language: Language) => write(`STATUS.${status}`, language)
const titleOf = ({ title }: Column, language: Language) => ('text' in title ? title.text : write(title.key, language))

const unit: Column = { title: { key: 'QV.UNIT' }, name: 'distanceUnit', kind: 'text', value: ({ distanceUnit }) => distanceUnit }

function cell({ kind, name, value }: Column, line: ReportLine, { language, timeZone }: Reader) {
  const content = value(line)
  if (content === null || content === undefined) return ''
  if (kind === 'date') return clockIn(String(content), timeZone).slice(0, 16).replace('T', ' ')
  // Hours with a fraction can be added up by a spreadsheet, also many of twenty minutes.
  if (kind === 'duration' || kind === 'hours') return roundTo(Number(content) / 3600, 4)
  const word = wordOf(name, content)
  return harmless(word ? write(word, language, String(content)) : content)
}

/** A French spreadsheet reads 12,50 as a number, and semicolons between the cells. */
const french: Options = { delimiter: ';', cast: { number: (value) => String(value).replace('.', ',') } }
export const writeRows = (rows: unknown[][], language: Language) => stringify(rows, language === 'fr' ? french : {})

/** The rows of a file, some at a time: others are answered in between. */
async function writeAll<Row>(rows: Row[], language: Language, write: (row: Row) => unknown[]) {
  let file = ''
  for (let start = 0; start < rows.length; start += 500) {
    file += writeRows(rows.slice(start, start + 500).map(write), language)
    await new Promise(setImmediate)
  }
  return file
}

/** The columns that the screen shows, distances with their unit beside them, and the mark by which spreadsheets know accents. */
export async function fileOf(kind: ReportKind, lines: ReportLine[], reader: Reader) {
  const columns = reportColumns(kind, lines, reader.unit).flatMap((column) => (column.kind === 'distance' ? [column, unit] : [column]))
  const titles = writeRows([columns.map((column) => harmless(titleOf(column, reader.language)))], reader.language)
  return `\uFEFF${titles}${await writeAll(lines, reader.language, (line) => columns.map((column) => cell(column, line, reader)))}`
}
