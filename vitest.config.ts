import { defineConfig } from 'vitest/config'

// Unit tests lie beside their code; test/app/ drives the running application and has its own project.
export default defineConfig({
  test: {
    projects: [
      { test: { name: 'unit', include: ['{shell,bridge,src,scripts,tools}/**/*.test.{ts,tsx}'] } },
      {
        test: {
          name: 'app',
          include: ['test/app/**/*.test.ts'],
          testTimeout: 60_000,
          hookTimeout: 60_000,
          maxWorkers: 4,
        },
      },
    ],
  },
})
