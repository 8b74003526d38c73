import { defineConfig } from 'vitest/config'
import { windowWorkers } from '../../tools/windowWorkers.mjs'

// `npm test` does without these: they need the engines themselves, which take their time to install and to start.
export default defineConfig({
  test: {
    name: 'engines',
    include: ['test/engines/**/*.test.ts'],
    globalSetup: ['tools/appTestSetUp.mjs', 'test/engines/installedEngines.ts'],
    testTimeout: 180_000,
    hookTimeout: 60_000,
    maxWorkers: windowWorkers,
    expect: { poll: { timeout: 60_000 } },
  },
})
