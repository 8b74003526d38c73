/** `test-review-inbox-team-hub`: proves that the hub shows what waits for a person's decision, with the tests of both. */
import { join } from 'node:path'
import { passThrough } from './lib/passThrough'
import { runScript } from './lib/runScript'

runScript({}, async ({ appPath }) => {
  const tests = [join(appPath, 'tools/test.mjs'), 'teamHub', 'tasks']
  const { status } = await passThrough([process.execPath, ...tests])
  return status ?? 1
})
