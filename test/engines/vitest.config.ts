import { defineConfig } from 'vitest/config'

// `npm run test:engines` runs these, because they need the engines themselves: 700 MB that `npm test` does without.
export default defineConfig({
  test: {
    name: 'engines',
    include: ['test/engines/**/*.test.ts'],
    globalSetup: 'tools/appTestSetUp.mjs',
    testTimeout: 120_000,
    hookTimeout: 60_000,
    maxWorkers: 4,
    expect: { poll: { timeout: 30_000 } },
  },
})
