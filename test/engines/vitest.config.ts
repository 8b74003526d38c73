import { oneRun, projects } from '../../vitest.config'

// `npm test` does without these: they need the engines themselves, which take their time to install and to start.
export default oneRun([
  ...projects,
  {
    name: 'engines',
    include: ['test/engines/**/*.test.ts'],
    globalSetup: ['tools/appTestSetUp.mjs', 'tools/installedEngines.mjs'],
    expect: { poll: { timeout: 60_000 } },
  },
])
