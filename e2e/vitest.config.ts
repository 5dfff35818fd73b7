import { defineConfig } from 'vitest/config'

/** Every step waits for half a minute at the most and says for what; a road of many steps takes long on a busy machine. */
export default defineConfig({
  test: { include: ['e2e/**/*.test.ts'], testTimeout: 120_000, hookTimeout: 60_000, expect: { poll: { timeout: 30_000 } }, maxWorkers: 4 },
})
