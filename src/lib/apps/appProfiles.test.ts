import { expect, test } from 'vitest'
import { appProfileClaudeArgs, getActiveAppProfile } from './appProfiles'

test.each([
  ['musician', process.cwd(), ['--append-system-prompt', expect.stringMatching(/^You are a producer/)]],
  ['musician', '/no/such/folder', []],
  ['Musician', process.cwd(), []],
  [undefined, process.cwd(), []],
])('the persona of the profile %s in %s', async (TARQUEN_APP_PROFILE, folder, args) => {
  expect(await appProfileClaudeArgs(getActiveAppProfile({ TARQUEN_APP_PROFILE }), folder)).toEqual(args)
})
