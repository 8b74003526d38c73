/**
 * `npm test`: types, lint and format, the unit tests, and the tests that drive the running application.
 * `npm test -- <area>…`: only the tests of these areas.
 */
import { checks } from './checks.mjs'
import { setUpForTests } from './setUp.mjs'
import { sourceFiles, testsOf } from './sourceFiles.mjs'
import { finish, runSteps } from './steps.mjs'

const areas = process.argv.slice(2)
const files = areas.flatMap(area => {
  const tests = testsOf(area, sourceFiles())
  if (tests.length > 0) return tests
  console.error(`"${area}" has no tests. docs/architecture.md names the areas.`)
  return process.exit(1)
})

await setUpForTests()
const failures = areas.length > 0 ? [] : await runSteps(checks)
finish([...(await runSteps({ tests: ['vitest run', ...files].join(' ') })), ...failures])
