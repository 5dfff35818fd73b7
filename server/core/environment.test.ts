import { afterEach, expect, test, vi } from 'vitest'
import { environment } from './environment'

afterEach(() => { vi.unstubAllEnvs() })

test('an empty address is like a missing one, and 0 turns the demo services off', () => {
  vi.stubEnv('BILDORA_ADDRESS', '')
  for (const name of ['BILDORA_DEMO_PROVIDER', 'VITE_DEMO_BANK']) vi.stubEnv(name, '0')
  expect(environment()).toMatchObject({ address: undefined, demoProvider: false, demoBank: false })
})
