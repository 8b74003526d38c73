/** `npm run format`: formats everything, and fixes what can be fixed automatically. */
import { ensurePackages } from './packages.mjs'
import { linkScripts } from './scriptLinks.mjs'
import { finish, runSteps } from './steps.mjs'

await ensurePackages()
linkScripts()
finish(await runSteps({ format: 'biome check --write --error-on-warnings' }))
