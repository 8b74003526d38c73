import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { noFileAccessNeighbours } from '../../../../test/support/neighbours'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createFileQueue } from '../../base/files/fileQueue'
import { createApprovedPaths } from '../approvedPaths'
import { createTrustedFolders } from '../folderTrust/trustedFolders'
import { createApproveReadPath } from './approveReadPath'
import { createFileAccess } from './fileAccess'
import { createFolderDialogs } from './folderDialogs'

/** As on a Mac, where the disk may compose a name's accents differently than the path that opens it. */
vi.mock('node:fs/promises', async original => {
  const real = await original<typeof import('node:fs/promises')>()
  return { ...real, realpath: async (path: string) => (await real.realpath(path)).normalize() }
})

/** A person with one project, a picked document outside of it, and a member who works in a worktree. */
function personAtWork() {
  const home = temporaryFolder()
  const at = (path: string) => join(home, path)
  const files = [
    'project/src/app.ts',
    'project/.env',
    'elsewhere/picked.md',
    'elsewhere/other.md',
    'worktree/app.ts',
    '.ssh/config',
    '.tarquen/attachments/a.txt',
  ]
  for (const file of files) {
    mkdirSync(dirname(at(file)), { recursive: true })
    writeFileSync(at(file), '')
  }
  mkdirSync(at('userData'))
  writeFileSync(at('userData/selected-files.json'), JSON.stringify([at('elsewhere/picked.md')]))
  symlinkSync(at('.ssh'), at('project/keys'))
  symlinkSync(at('elsewhere'), at('project/out'))

  const readProjectsAsync = async () => [{ path: '' }, { path: at('project') }]
  const approved = createApprovedPaths({ userDataFolder: at('userData') })
  const access = createFileAccess({
    platform: 'linux',
    home,
    env: {},
    approved,
    neighbours: {
      projects: {
        readProjectsAsync,
        safeProjectPathAsync: async path => (path === at('project') ? path : null),
      },
      members: { isOwnedMemberWorktreePath: async path => path.startsWith(at('worktree')) },
      docs: { isMarkdownPath: path => path.endsWith('.md') },
    },
  })
  return { ...access, approved, home, at, readProjectsAsync }
}

test.each([
  // path, may be read, may be written
  ['project/src/app.ts', true, true],
  ['project/src/new/file.ts', true, true],
  ['project/.vscode/settings.json', true, true],
  ['project/.env', false, false],
  ['project/keys/config', false, false],
  ['project/out/other.md', false, false],
  ['project/../elsewhere/other.md', false, false],
  ['elsewhere/picked.md', true, true],
  ['elsewhere/other.md', false, false],
  ['worktree/app.ts', true, false],
  ['.tarquen/attachments/a.txt', false, false],
])('%s may be read: %s, written: %s', async (path, readable, writable) => {
  const { isPathReadableAsync, isPathWritableAsync, home } = personAtWork()
  expect(await isPathReadableAsync(`${home}/${path}`)).toBe(readable)
  expect(await isPathWritableAsync(`${home}/${path}`)).toBe(writable)
})

test('a folder that the person opens can be used from then on, but never what is private in it', async () => {
  const { approveReadRoot, isPathReadableAsync, isPathWritableAsync, at, home } = personAtWork()
  await approveReadRoot(home)
  expect(await isPathWritableAsync(at('elsewhere/other.md'))).toBe(true)
  expect(await isPathReadableAsync(at('project/keys/config'))).toBe(false)
  expect(await isPathReadableAsync(at('.tarquen/attachments/a.txt'))).toBe(true)
  expect(await isPathWritableAsync(at('.tarquen/attachments/a.txt'))).toBe(false)
})

test('a file that the person picked can be used by the path that they picked, however the disk spells it', async () => {
  const { approved, isPathReadableAsync, isPathWritableAsync, at } = personAtWork()
  const picked = at('elsewhere/U\u0308bersicht.md')
  writeFileSync(picked, '')
  await createApproveReadPath(approved, at('userData'), createFileQueue().queueFileWrite)(picked)
  expect(await Promise.all([isPathReadableAsync(picked), isPathWritableAsync(picked)])).toEqual([true, true])
})

test('the notes of a trusted project’s team can be used also where the person keeps them elsewhere', async () => {
  const { isPathReadableAsync, isPathWritableAsync, at, home } = personAtWork()
  vi.stubEnv('HOME', home)
  symlinkSync(at('elsewhere'), at('project/nuvro'))
  const mayUse = (path: string) => Promise.all([isPathReadableAsync(at(path)), isPathWritableAsync(at(path))])
  expect(await mayUse('project/nuvro/other.md')).toEqual([false, false])
  await createTrustedFolders({ home, ...createFileQueue() }).trust(at('project'))
  expect(await mayUse('project/nuvro/other.md')).toEqual([true, true])
  expect(await mayUse('project/out/other.md')).toEqual([false, false])
})

test('a link that is moved after it was approved gains nothing', async () => {
  const { isPathReadableAsync, at } = personAtWork()
  symlinkSync(at('project/src'), at('project/link'))
  expect(await isPathReadableAsync(at('project/link/app.ts'))).toBe(true)
  rmSync(at('project/link'))
  symlinkSync(at('elsewhere'), at('project/link'))
  expect(await isPathReadableAsync(at('project/link/other.md'))).toBe(false)
})

test.each([
  ['project', true],
  ['project/not/yet', true],
  ['project/src/app.ts', false],
  ['project/.git', false],
  ['elsewhere', false],
  ['worktree', true],
  ['.tarquen/workspaces/_scratch', true],
  ['.tarquen/workspaces/other', false],
  ['.tarquen', false],
])('a chat may work in %s: %s', async (folder, allowed) => {
  const { isAuthorizedChatCwdAsync, at } = personAtWork()
  expect(await isAuthorizedChatCwdAsync(` ${at(folder)} `)).toBe(allowed)
})

test('without projects nothing is open, and whatever a page sends is answered', async () => {
  const home = temporaryFolder()
  const approved = createApprovedPaths({ userDataFolder: home })
  const access = createFileAccess({
    home,
    platform: 'linux',
    env: {},
    approved,
    neighbours: noFileAccessNeighbours,
  })
  for (const path of [home, '', 'a\0b', undefined, { path: home }]) {
    expect(await access.isPathReadableAsync(path)).toBe(false)
    expect(await access.isAuthorizedChatCwdAsync(path)).toBe(false)
  }
})

test('folder dialogs open beside the work of the person', async () => {
  const { readProjectsAsync, at, home } = personAtWork()
  const dialogs = (settings: { workspaceFolder: string }, projects = readProjectsAsync) =>
    createFolderDialogs({ home, settings, readProjectsAsync: projects, platform: 'darwin' })
  expect(await dialogs({ workspaceFolder: '' }).directoryOpenDialogOptions('Add project')).toMatchObject({
    title: 'Add project',
    defaultPath: at('project'),
    message: 'Nuvro only keeps access to folders you choose here.',
  })
  const ownFolder = join(home, '.tarquen/workspaces/personal_1')
  mkdirSync(ownFolder, { recursive: true })
  const path = (workspaceFolder: string) =>
    dialogs({ workspaceFolder }, async () => [{ path: ownFolder }]).preferredDirectoryDialogPathAsync()
  expect(await path(at('elsewhere'))).toBe(at('elsewhere'))
  expect(await path('/no/such')).toBe(home)
})
