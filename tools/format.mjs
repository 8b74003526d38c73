/** `npm run format`: formats everything and mends what lint can mend by itself. */
import { ensurePackages } from './packages.mjs'
import { finish, runSteps } from './steps.mjs'

ensurePackages()
finish(await runSteps({ format: 'biome check --write --error-on-warnings' }))
