/** `npm run check`: types, lint and format, in a few seconds. */
import { checks } from './checks.mjs'
import { ensurePackages } from './packages.mjs'
import { finish, runSteps } from './steps.mjs'

await ensurePackages()
finish(await runSteps(checks))
