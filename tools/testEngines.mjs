/** `npm run test:engines`: chats with the coding engines themselves, in the running application. */
import { setUp } from './setUp.mjs'
import { finish, runSteps } from './steps.mjs'

await setUp()
finish(await runSteps({ 'chats with real engines': 'vitest run --config test/engines/vitest.config.ts' }))
