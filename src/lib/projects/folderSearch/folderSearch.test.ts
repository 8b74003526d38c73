import { mkdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createFolderSearchService, type FolderSearchNeeds } from './folderSearch'
import { rankFolders, scoreName } from './rankFolders'
import { shouldSkipPath } from './shouldSkipPath'

test.each([
  ['webshop', 'webshop', 100],
  ['webshop-admin', 'webshop', 74],
  ['my-app', 'app', 57],
  ['webapp', 'app', 42],
  ['webshop', 'wbsp', 27],
  ['Web Shop', ' web', 75],
  ['webshop', 'pw', 0],
  ['Ku\u0308che', 'küche', 100],
  ['Ku\u0308che', 'ku\u0308che', 100],
])('%s for "%s" scores %i', (name, query, score) => expect(scoreName(name, query)).toBe(score))

test('on a Mac some folders are never offered, however they are spelt', () => {
  const never = [
    '',
    'library/x',
    'documents/site',
    'a/.git',
    'a/node_modules/b',
    'Mail.APP/x',
    'a/nuvro/team',
  ]
  const offered = [...never, 'a/nuvro', 'code/site'].filter(
    path => !shouldSkipPath(join('/Users/ann', path), '/Users/ann', 'darwin'),
  )
  expect(offered).toEqual(['a/nuvro', 'code/site'])
})

test('projects rise; their insides and deep folders sink', () => {
  const now = 100 * 86_400_000
  const candidates = [
    { path: '/h/repo/inner', insideProject: true },
    { path: '/h/docs' },
    { path: '/h/a/b/c/deep' },
    { path: '/h/plain' },
    { path: '/h/fresh', mtimeMs: now - 10 * 86_400_000 },
    { path: '/h/repo', isGit: true },
    { path: '/h/ours', hasNuvro: true },
  ]
  const names = rankFolders('', candidates, { home: '/h', platform: 'darwin', now }).map(({ name }) => name)
  expect(names).toEqual(['ours', 'repo', 'fresh', 'plain', 'deep', 'docs', 'inner'])
})

function homeWith(folders: string[], spotlight: FolderSearchNeeds['spotlight']) {
  const home = temporaryFolder()
  for (const folder of folders) mkdirSync(join(home, folder), { recursive: true })
  const added = {
    id: 'p1',
    kind: 'local',
    name: 'x',
    addedAt: 1,
    path: join(home, 'code/shop-added'),
  } as const
  const isSensitivePath = (path: string) => path.endsWith('keys')
  const machine = { platform: 'darwin', program: (command: string) => command } as const
  const readProjects = async () => [added]
  return { home, ...createFolderSearchService({ home, machine, spotlight, isSensitivePath, readProjects }) }
}

test('only real folders that are no project yet are suggested, and only those can be added', async () => {
  const { home, search, suggested } = homeWith(
    ['code/shop/.git', 'code/shop-added/shop', 'code/shop-keys', 'Documents/shop', 'far/shop'],
    async (_, home) => ['Documents/shop', 'link/shop', 'shop-gone'].map(path => join(home, path)),
  )
  symlinkSync(join(home, 'far'), join(home, 'link'))
  expect(suggested(join(home, 'code/shop'))).toBeNull()
  expect((await search('shop')).folders).toMatchObject([{ name: 'shop', parent: '~/code', isGit: true }])
  expect(suggested(join(home, 'code/shop'))).toBe(join(home, 'code/shop'))
  expect(suggested(join(home, 'far/shop'))).toBeNull()
})

test('a slow Spotlight holds nothing back, and its answer is there at the next ask', async () => {
  const lookups: ((paths: string[]) => void)[] = []
  const { home, search } = homeWith(['far/shop'], () => new Promise(resolve => lookups.push(resolve)))
  expect(await search('shop')).toEqual({ folders: [], pending: true })
  lookups[0]!([join(home, 'far/shop')])
  await expect.poll(() => search('Shop ')).toMatchObject({ folders: [{ parent: '~/far' }], pending: false })
})
