/** Prepares the tests of the running application: its build, and a browser profile for them all. */
import { importSource } from './importSource.mjs'
import { setUpForTests } from './setUp.mjs'

export async function setup() {
  process.env.TARQUEN_TESTED_APP = await setUpForTests()
  const { makeUsedProfile } = await importSource('test/support/usedProfile.ts')
  await makeUsedProfile()
}
