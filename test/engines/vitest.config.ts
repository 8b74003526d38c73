import { oneRun, projects } from '../../vitest.config'

// `npm test` does without these: they need the engines themselves, which take their time to install and to start.
export default oneRun([
  ...projects,
  {
    name: 'engines',
    include: ['test/engines/**/*.test.ts'],
    globalSetup: ['tools/appTestSetUp.mjs', 'tools/installedEngines.mjs'],
    testTimeout: 180_000,
    hookTimeout: 60_000,
    // As with the window tests: one that needed its second try says so in the report.
    retry: process.env.CI ? 1 : 0,
    expect: { poll: { timeout: 60_000 } },
  },
])
