import { expect, test } from 'vitest'
import { teamHubLoopScriptArgs } from './hubLoop'

test.each([
  [{ limit: 0 }, '1'],
  [{ limit: 25 }, '10'],
  [{ limit: 2.5, execute: true }, '2.5 --execute --confirm-autonomy-policy'],
])('a loop asked for with %j runs with the limit %s', (request, rest) => {
  expect(teamHubLoopScriptArgs('/app', request).join(' ')).toBe(`--project /app --limit ${rest}`)
})
