import { defineConfig } from 'vitest/config'
import { windowWorkers } from './tools/windowWorkers.mjs'

// Unit tests lie beside their code. Those of test/app/ drive the running application; they come after the others,
// because they measure time and wait for windows.
export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'unit',
          include: ['{shell,bridge,src,scripts,tools}/**/*.test.{ts,tsx}'],
          // Many of them start real programs, and a busy machine is slow at that.
          testTimeout: 20_000,
          sequence: { groupOrder: 0 },
        },
      },
      {
        test: {
          name: 'app',
          include: ['test/app/**/*.test.ts'],
          globalSetup: 'tools/appTestSetUp.mjs',
          sequence: { groupOrder: 1 },
          testTimeout: 120_000,
          hookTimeout: 60_000,
          // Six browsers share the machine. A test that needed its second try says so in the report: mend it.
          retry: process.env.CI ? 1 : 0,
          maxWorkers: windowWorkers,
          expect: { poll: { timeout: 20_000 } },
        },
      },
    ],
  },
})
