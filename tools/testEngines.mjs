/** `npm run test:engines`: chats with the coding engines themselves, in the running application. */
import { ensurePackages } from './packages.mjs'
import { finish, runSteps } from './steps.mjs'

await ensurePackages()
finish(
  await runSteps({
    'chats with real engines': 'vitest run --config test/engines/vitest.config.ts --project engines',
  }),
)
