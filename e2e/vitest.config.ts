import { defineConfig } from 'vitest/config'

/**
 * A step waits for 30 seconds at most, and then says for what. A whole test has more time, because slow computers need it. Slow tests are
 * not listed: that would be nearly all of them.
 */
export default defineConfig({
  test: {
    include: ['e2e/**/*.test.ts'], testTimeout: 300_000, hookTimeout: 60_000, slowTestThreshold: 120_000,
    expect: { poll: { timeout: 30_000 } }, maxWorkers: 4,
  },
})
