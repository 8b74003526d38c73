/** `npm test`: types, lint and format, the unit tests, and the tests that drive the running application. */
import { checks } from './checks.mjs'
import { setUp } from './setUp.mjs'
import { finish, runSteps } from './steps.mjs'

await setUp()
const failures = await runSteps(checks)
finish([...(await runSteps({ tests: 'vitest run' })), ...failures])
