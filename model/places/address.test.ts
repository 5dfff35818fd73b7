import { expect, test } from 'vitest'
import { addressObjectToString, addressToUrl } from './address'

test.each([
  [{ addressLine1: '12 Main St', city: 'Springfield' }, '12%20Main%20St+Springfield', '12 Main St, Springfield'],
  [{ addressLine1: '9, rue A & B', city: 'Montréal', state: 'QC', zipCode: 'H2X 1Y4' }, '9%2C%20rue%20A%20%26%20B+Montr%C3%A9al+QC', '9, rue A & B, Montréal, QC, H2X 1Y4'],
  [{ zipCode: '62701' }, null, ', 62701'],
])('%o becomes %s in a link and %s as text', (address, query, line) => {
  expect([addressToUrl(address), addressObjectToString(address)]).toEqual([query, line])
})
