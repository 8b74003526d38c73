import { availableParallelism, totalmem } from 'node:os'
import { defineConfig, type TestProjectInlineConfiguration } from 'vitest/config'
import type { Reporter } from 'vitest/node'

type Project = NonNullable<TestProjectInlineConfiguration['test']>

const GIGABYTE = 2 ** 30

// In CI, several browsers and hundreds of programs share the machine. A test that needed its second try says so in the
// report, with what failed at the first: mend it.
const retry = process.env.CI ? 1 : 0
const firstTries: Reporter = {
  onTestCaseResult(test) {
    if (test.diagnostic()?.flaky)
      for (const { stack } of test.result().errors ?? [])
        console.error(`Second try: ${test.fullName}\n${stack}`)
  },
}

const everyTest: Project = {
  setupFiles: 'test/support/eachFile.ts',
  isolate: false,
  retry,
  // These only end what hangs: how long a test takes tells more of the machine than of the test.
  testTimeout: 600_000,
  hookTimeout: 600_000,
  expect: { poll: { timeout: 20_000 } },
}

export const projects: Project[] = [
  {
    name: 'app',
    include: ['test/app/**/*.test.ts'],
    globalSetup: 'tools/appTestSetUp.mjs',
  },
  // The shell takes over the process that it runs in, so each of its files gets a new one.
  { name: 'shell', include: ['shell/**/*.test.ts'], isolate: true },
  { name: 'unit', include: ['{bridge,src,scripts,tools}/**/*.test.{ts,tsx}'] },
]

/** All files wait in one queue, by the names of their projects: the short unit tests come last and fill the gaps. */
export const oneRun = (projects: Project[]) =>
  defineConfig({
    test: {
      reporters: ['default', firstTries],
      globalSetup: 'tools/testPrograms.mjs',
      // A file that drives a window keeps a browser in memory, and windows that start together wait for each other: with
      // six files at once instead of four on eight cores, 21 such files took a fifth longer.
      maxWorkers: Math.max(2, Math.floor(Math.min(availableParallelism() / 2, totalmem() / GIGABYTE))),
      projects: projects.map(project => ({ test: { ...everyTest, ...project } })),
    },
  })

export default oneRun(projects)
