/** `npm run check`: types, lint and format, in a few seconds. */
import { checks } from './checks.mjs'
import { ensurePackages } from './packages.mjs'
import { finish, runSteps } from './steps.mjs'

ensurePackages()
finish(await runSteps(checks))
