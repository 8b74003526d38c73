import { expect, test } from 'vitest'
import { type CloudFolderAccount, createTargets } from './targets'

function cloudFolders(answer: (route: string) => unknown = () => null) {
  const world = { person: 'ann', now: 0, canReach: true }
  const built: string[] = []
  const folders = createTargets({
    now: () => world.now,
    cloudFolderAccount: async (): Promise<CloudFolderAccount | null> =>
      world.person
        ? {
            account: { backendUrl: 'https://api.nuvro.example', authToken: 'token', userId: world.person },
            call: async route => answer(route),
          }
        : null,
    cloudFolderTarget: async ({ account }, computerId) => {
      built.push(`${computerId} of ${account.userId}`)
      return { ok: world.canReach, owner: account.userId }
    },
  })
  return { ...folders, world, built }
}

test('the personal computer is the one of whoever is signed in', async () => {
  const { cloudFolderTargetCached, world, built } = cloudFolders()
  const owner = async () => (await cloudFolderTargetCached('personal'))?.owner
  expect([await owner(), await owner()]).toEqual(['ann', 'ann'])
  world.person = ''
  expect(await owner()).toBe(undefined)
  world.person = 'ben'
  expect(await owner()).toBe('ben')
  world.now = 600_000
  world.canReach = false
  expect([await owner(), await owner()]).toEqual([undefined, undefined])
  expect(built).toEqual(['personal of ann', 'personal of ben', 'personal of ben', 'personal of ben'])
})

test.each([
  ['personal', '/api/ai-computer/user/status', { status: 'running' }, true],
  ['team:a b', '/api/business/a%20b/ai-computer/status', { state: 'running' }, true],
  ['personal', '/api/ai-computer/user/status', { status: 'awake' }, false],
  ['personal', 'nowhere', { status: 'running' }, false],
  [undefined, 'nowhere', { status: 'running' }, false],
])('the computer %s is awake when %s says running', async (computerId, route, answer, expected) => {
  const { cloudFolderIsAwake } = cloudFolders(asked => {
    if (asked !== route) throw new Error('Not found')
    return answer
  })
  expect(await cloudFolderIsAwake({ computerId })).toBe(expected)
})
