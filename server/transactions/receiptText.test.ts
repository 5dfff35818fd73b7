import { expect, test } from 'vitest'
import { readRows } from './receiptText'

const reader = { today: new Date('2026-10-20T12:00:00Z'), monthFirst: true }
/** Reads the text of a receipt. Rows in large letters begin with "#". */
const read = (text: string, more = {}) =>
  readRows(text.split('\n').map((row) => ({ text: row.replace('#', ''), size: row.startsWith('#') ? 30 : 20 })), { ...reader, ...more })

test.each([
  ['#NORTHSIDE HARDWARE\n18 Mill Lane, Gatineau\nOCT 14 2026 7:41 AM\n2 x 34.90 69.80\nSUBTOTAL 100.00\nGST 5% 5.00\nQST 9.975% 9.98\nTOTAL 114.98\nCARD **** 4821',
    { name: 'NORTHSIDE HARDWARE', date: '2026-10-14', grandTotal: 114.98 }],
  ['Facture\n#Quincaillerie Roy\n14 mars 2026 09:42\nSOUS-TOTAL 1 100,00\nTOTAL TPS 5,00\nMONTANT DÛ 1 264,73 $\nVISA 1 264,73',
    { name: 'Quincaillerie Roy', date: '2026-03-14', grandTotal: 1264.73 }],
  ['Ferretería El Martillo\nFecha: 14/03/2026\nBrocha $85 00\nSUBTOTAL $1,984 00\nIVA 16% $317 44\nTOTAL A PAGAR\n$2,301 44\nEFECTIVO $2,400 00\nCAMBIO $98 56',
    { name: 'Ferretería El Martillo', date: '2026-03-14', grandTotal: 2301.44 }],
  ['#Chez Lise\n2026-10-14\nTOTAL 114,98\nPOURBOIRE 17,25\nVISA 132,23', { name: 'Chez Lise', date: '2026-10-14', grandTotal: 132.23 }],
  ['TOTAL 4.50\nTOTAL TENDERED 20.00\nCHANGE 15.50\nTOTAL POINTS 1,250.00', { grandTotal: 4.5 }],
  ['Thank you\n03/14/2626 4:18 PM\nSUBTOTAL 96.07\nCASH 110.00', { name: 'Thank you' }],
  ['A wall', {}], ['', {}],
])('reads the receipt %j', (text, found) => expect(read(text)).toEqual(found))

test.each([
  ['BROOKLYN PAINT SUPPLY', 23, 'Brooklyn, NY 11201', 29],
  ['Quincaillerie Roy', 21, 'Montréal (Québec)', 21],
  ['Matériaux Roy', 20, 'Laval QC', 20],
  ['QUINCAILLERIE ST-HENRI', 16, 'Montréal (Québec)', 19],
])('an expense is named after the store %s, not after its town', (name, size, town, townSize) => {
  const rows = [{ text: name, size }, { text: town, size: townSize }, { text: 'TOTAL 109.99', size }]
  expect(readRows(rows, reader)).toEqual({ name, grandTotal: 109.99 })
})

test('03/04 is read as month or day first, depending on the user', () => {
  expect([read('3/4/26'), read('3/4/26', { monthFirst: false }), read('2026-02-31')]).toEqual([{ date: '2026-03-04' }, { date: '2026-04-03' }, {}])
  expect(['26/10/14 09:42', '26/10/19', '19/10/26'].map((text) => read(text, { monthFirst: false }).date)).toEqual(['2026-10-14', '2026-10-19', '2026-10-19'])
})
