/**
 * `test-review-inbox-team-hub`: proves that the hub shows what waits for a person's decision, with the tests of both.
 * launches: app
 */
import { join } from 'node:path'
import { APP_LAUNCH_SKIPPED_EXIT, skipUnlessAppLaunchAllowed } from '../src/lib/pains/appLaunch/launchGuard'
import { passThrough } from './lib/passThrough'
import { runScript } from './lib/runScript'

runScript({}, async ({ appPath }) => {
  if (!skipUnlessAppLaunchAllowed('test-review-inbox-team-hub', { exit() {} })) return APP_LAUNCH_SKIPPED_EXIT
  const tests = [join(appPath, 'tools/test.mjs'), 'teamHub', 'tasks']
  const { status } = await passThrough([process.execPath, ...tests])
  return status ?? 1
})
