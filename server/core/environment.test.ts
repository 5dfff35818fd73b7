import { afterEach, expect, test, vi } from 'vitest'
import { environment } from './environment'

afterEach(() => { vi.unstubAllEnvs() })

test('an empty address is like a missing one', () => {
  vi.stubEnv('BILDORA_ADDRESS', '')
  expect(environment().address).toBeUndefined()
})
