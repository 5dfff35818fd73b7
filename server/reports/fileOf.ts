import { stringify, type Options } from 'csv-stringify/sync'
import { roundTo } from '../../model/measures/numbers'
import { reportColumns, wordOf, type Column } from '../../model/reports/reportColumns'
import type { ReportKind, ReportLine } from '../../model/reports/reports'
import type { DistanceUnit } from '../../model/mileages'
import texts from '../../model/texts.json'
import { clockIn } from '../core/days'
import { batchesOf } from '../core/batches'
import type { Language } from '../core/texts'

interface Reader { language: Language, unit: DistanceUnit, timeZone?: string }

/** Puts an apostrophe before texts that begin like a formula, so that spreadsheets don't run them. */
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
  // Decimal hours can be added up in a spreadsheet. With four digits, even many entries of 20 minutes give the right sum.
  if (kind === 'duration' || kind === 'hours') return roundTo(Number(content) / 3600, 4)
  const word = wordOf(name, content)
  return harmless(word ? write(word, language, String(content)) : content)
}

/** Options for French spreadsheets, which expect a comma in numbers and semicolons between cells. */
const french: Options = { delimiter: ';', cast: { number: (value) => String(value).replace('.', ',') } }
export const writeRows = (rows: unknown[][], language: Language) => stringify(rows, language === 'fr' ? french : {})

/** Returns a report as a CSV file with the columns of the screen. It begins with a byte order mark, so that accents are read correctly. */
export async function fileOf(kind: ReportKind, lines: ReportLine[], reader: Reader) {
  const columns = reportColumns(kind, lines, reader.unit).flatMap((column) => (column.kind === 'distance' ? [column, unit] : [column]))
  let file = `\uFEFF${writeRows([columns.map((column) => harmless(titleOf(column, reader.language)))], reader.language)}`
  const cellsOf = (line: ReportLine) => columns.map((column) => cell(column, line, reader))
  for await (const some of batchesOf(lines)) file += writeRows(some.map(cellsOf), reader.language)
  return file
}
