import { expect, onTestFinished, test, vi } from 'vitest'
import { amountReader, dateReader, signsOf } from './columns'

test.each([
  ['a comma before the cents', ['12,50', '1 234,5', '1.234,50 €', '-3,00', '3,125', '12,-', '9,50 $ US'], false, [12.5, 1234.5, 1234.5, -3, 3.125, 12, 9.5]],
  ['a point before the cents', ['$12.50', '1,234.50', '(3.00)', 'CA$ 7', '3,125', '12-', '$(82.10)', '$ (9.00)', '$-', '-   €'], true, [12.5, 1234.5, -3, 7, 3125, -12, -82.1, -9, 0, 0]],
  ['a point before the cents, where commas are usual', ['1 234.50', "2'500.5"], true, [1234.5, 2500.5]],
  ['only separators of thousands', ['1,234,567', '3,125'], true, [1234567, 3125]],
  ['unclear, where points are usual', ['3,125', '40'], false, [3125, 40]],
  ['unclear, where commas are usual', ['3,125', '40'], true, [3.125, 40]],
  ['no amounts', ['12.50', '12 boards', 'N/A', '1.2.3', '1,23', '5-6', '--', `a${' '.repeat(20_000)}!1`], false, [12.5, ...Array(7).fill(undefined)]],
])('amounts of a column: %s', (_name, texts, comma, expected) => {
  expect(texts.map(amountReader(texts, { comma }))).toEqual(expected)
})

test.each([
  ['spent and received', [[82.1], [50]], ['Debit', 'Credit'], [-1, 1]],
  ['received and spent, with minus signs and a refund', [[-50], [-82.1, -4, 20]], ['Paid in', 'Paid out'], [-1, 1]],
  ['spent and received, in other words', [[82.1], [50]], ['Expenses', 'Income'], [-1, 1]],
  ['spent, with a refund', [[82.1, 4, -20]], ['Débit'], [-1]],
  ['without names', [[82.1], [50]], undefined, [-1, 1]],
  ['without names, but with signs', [[-82.1], [50]], undefined, [1, 1]],
  ['two currencies', [[50], [20]], ['CAD$', 'USD$'], [1, 1]],
  ['one column for both', [[-82.1, -4]], ['Debit/Credit'], [1]],
])('amounts in columns of a bank: %s', (_name, columns, names, expected) => {
  expect(signsOf(columns, names)).toEqual(expected)
})

test.each([
  ['the day comes first', ['03/04/2026', '25/12/26'], true, ['2026-04-03', '2026-12-25']],
  ['the month comes first', ['03/04/2026', '12/25/2026'], false, ['2026-03-04', '2026-12-25']],
  ['unclear, in English', ['3/4/2024'], true, ['2024-03-04']],
  ['unclear, in other languages', ['3.4.2024'], false, ['2024-04-03']],
  ['the year comes first', ['2026-02-28', '2026/2/1', '20260301'], true, ['2026-02-28', '2026-02-01', '2026-03-01']],
  ['names of months', ['Mar 5, 2026', '1er août 2026', '12-dic-26', 'Friday, March 13, 2026'], true, ['2026-03-05', '2026-08-01', '2026-12-12', '2026-03-13']],
  ['no dates', ['25/12/2026', '12/25/2026', '31/02/2026', 'soon', '2026'], true, ['2026-12-25', ...Array(4).fill(undefined)]],
])('dates of a column: %s', (_name, texts, monthFirst, expected) => {
  expect(texts.map(dateReader(texts, { monthFirst })).map((clock) => clock?.slice(0, 10))).toEqual(expected)
})

test('the order of day and month that gives dates in the future is wrong', () => {
  vi.useFakeTimers({ now: new Date('2026-01-20T12:00:00Z') })
  onTestFinished(() => void vi.useRealTimers())
  const read = (text: string, monthFirst: boolean) => dateReader([text], { monthFirst })(text)?.slice(0, 10)
  expect([read('01/05/2026', false), read('05/01/2026', true), read('05/03/2026', false)]).toEqual(['2026-01-05', '2026-01-05', '2026-03-05'])
})

test('a date with a time keeps the time', () => {
  const texts = ['2026-03-01 09:30', '3/1/2026 2:05:10 PM', '2026-03-01T12:00:00Z', '2026-03-01']
  expect(texts.map(dateReader(texts, { monthFirst: true })).map((clock) => clock?.slice(11, 16))).toEqual(['09:30', '14:05', '12:00', '12:00'])
})
