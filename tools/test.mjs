/**
 * `npm test`: types, lint and format, the unit tests, and the tests that drive the running application.
 * `npm test -- <area>…`: only the tests of these areas, and of the bridge, which every new request affects.
 * `npm test -- --engines`: everything, with the tests of `npm run test:engines` in the same run.
 */
import { parseArgs } from 'node:util'
import { checks } from './checks.mjs'
import { setUpForTests } from './setUp.mjs'
import { sourceFiles, testsOf } from './sourceFiles.mjs'
import { finish, runSteps } from './steps.mjs'

const { values, positionals: areas } = parseArgs({
  options: { engines: { type: 'boolean' } },
  allowPositionals: true,
})
const files = areas.flatMap(area => {
  const tests = testsOf(area, sourceFiles())
  if (tests.length > 0) return ['bridge/', ...tests]
  console.error(`"${area}" has no tests. docs/architecture.md names the areas.`)
  return process.exit(1)
})

// The engines are downloaded while everything else is installed, built and checked.
const install = values.engines ? runSteps({ 'the engines are there': 'node tools/installEngines.mjs' }) : []
await setUpForTests()
const failures = [...(areas.length > 0 ? [] : await runSteps(checks)), ...(await install)]
const config = values.engines ? ['--config test/engines/vitest.config.ts'] : []
finish([...(await runSteps({ tests: ['vitest run', ...config, ...files].join(' ') })), ...failures])
