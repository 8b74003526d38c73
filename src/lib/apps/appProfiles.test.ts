import { expect, test } from 'vitest'
import { appProfilePersona, getActiveAppProfile } from './appProfiles'

test.each([
  ['musician', process.cwd(), expect.stringMatching(/^You are a producer/)],
  ['musician', '/no/such/folder', ''],
  ['Musician', process.cwd(), ''],
  [undefined, process.cwd(), ''],
])('the persona of the profile %s in %s', async (TARQUEN_APP_PROFILE, folder, persona) => {
  expect(await appProfilePersona(getActiveAppProfile({ TARQUEN_APP_PROFILE }), folder)).toEqual(persona)
})
