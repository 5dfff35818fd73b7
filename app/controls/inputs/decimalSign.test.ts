import { expect, test, vi } from 'vitest'

test('where a comma parts the decimals it is read as the point of our numbers', async () => {
  vi.spyOn(Number.prototype, 'toLocaleString').mockReturnValue('1,5')
  const { withPoint } = await import('./decimalSign')
  expect(['1,5', '2,5 + 3', '$1,234.50', "5' 6"].map(withPoint)).toEqual(['1.5', '2.5 + 3', '$1,234.50', "5' 6"])
})
