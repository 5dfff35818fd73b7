import { afterEach, expect, test, vi } from 'vitest'
import { environment } from './environment'

afterEach(() => { vi.unstubAllEnvs() })

test('empty variables are like missing ones, and 0 turns the demo services off', () => {
  for (const name of ['BILDORA_ADDRESS', 'BILDORA_CONVENIENCE_FEE']) vi.stubEnv(name, '')
  for (const name of ['BILDORA_DEMO_PROVIDER', 'VITE_DEMO_BANK']) vi.stubEnv(name, '0')
  expect(environment()).toMatchObject({ address: undefined, convenienceFee: 0, demoProvider: false, demoBank: false })
})

test.each([['BILDORA_ADDRESS', 'bildora.example'], ['BILDORA_CONVENIENCE_FEE', '2,9'], ['BILDORA_CONVENIENCE_FEE', '2.9%']])(
  '%s=%s is refused', (name, value) => {
    vi.stubEnv(name, value)
    expect(environment).toThrow(name)
  })
