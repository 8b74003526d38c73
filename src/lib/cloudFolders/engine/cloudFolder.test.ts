import { execFileSync } from 'node:child_process'
import {
  chmodSync,
  closeSync,
  existsSync,
  linkSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmdirSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
  writeSync,
} from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startFakeBackend } from '../../../../test/fakes/backend/server'
import { signInOf } from '../../../../test/fakes/backend/tokens'
import { binding, localNeeds, personalApi } from '../../../../test/support/cloudFolders/localNeeds'
import { readTree, writeTree } from '../../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createCloudFolder } from './cloudFolder'
import { HISTORY } from './revisions'

type Side = 'here' | 'there'
const sides: [Side, Side][] = [
  ['here', 'there'],
  ['there', 'here'],
]

/** A folder and its copy in the cloud; with `agreed`, after a first sync of those files. */
async function folders(agreed?: Record<string, string>, historyLimitBytes?: number) {
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const home = temporaryFolder()
  const workspace = backend.computers.ofPerson().folder
  const here = join(home, 'My App')
  const there = join(workspace, 'projects/My App')
  const call = personalApi(backend.url, signInOf().token)
  let afterListing: (() => void) | undefined
  const engine = createCloudFolder({
    local: localNeeds(home),
    historyLimitBytes,
    async api(method, suffix, options) {
      const answer = await call(method, suffix, options)
      if (suffix.endsWith('manifest.json')) {
        afterListing?.()
        afterListing = undefined
      }
      return answer
    },
  })
  const target = { root: here, binding }
  /** `meanwhile` runs after both sides were listed. */
  function sync(meanwhile?: () => void) {
    afterListing = meanwhile
    return engine.sync(target)
  }
  writeTree(here, agreed ?? {})
  if (agreed) expect(await sync()).toMatchObject({ ok: true })
  function onBothSides() {
    expect(readTree(there)).toEqual(readTree(here))
    return readTree(here)
  }
  return { home, workspace, here, there, engine, target, sync, onBothSides }
}

test('a first sync joins two folders and keeps both versions of a conflict', async () => {
  const { here, there, workspace, sync, onBothSides, engine, target } = await folders()
  const odd = { constructor: '1', '-C': '2', "it's ü ": '3' }
  writeTree(here, { 'a.txt': 'mine', 'run.sh': 'up', ...odd })
  linkSync(join(here, 'run.sh'), join(here, 'same.sh'))
  writeTree(there, { 'a.txt': 'theirs', 'deep/down.sh': 'down', ' b ': '4' })
  chmodSync(join(here, 'run.sh'), 0o755)
  chmodSync(join(there, 'deep/down.sh'), 0o755)
  writeTree(workspace, { '.git/info/exclude': 'no-line-break' })
  expect(await engine.hasLocalChanges(target)).toBe(true)

  const result = await sync()
  const cloudCopy = result.conflicts![0]!.cloudCopy
  expect(cloudCopy).toMatch(/^a \(cloud copy \d{4}-\d\d-\d\d \d{4}\)\.txt$/)
  expect(result).toMatchObject({ ok: true, sent: 7, received: 3, space: { usedBytes: expect.any(Number) } })
  expect(onBothSides()).toEqual({
    'a.txt': 'mine',
    [cloudCopy]: 'theirs',
    'run.sh': 'up',
    'same.sh': 'up',
    'deep/down.sh': 'down',
    ' b ': '4',
    ...odd,
  })
  expect(
    [join(there, 'run.sh'), join(here, 'deep/down.sh')].map(file => statSync(file).mode & 0o111),
  ).toEqual([0o111, 0])
  expect(readFileSync(join(workspace, '.git/info/exclude'), 'utf8')).toBe('no-line-break\n.nuvro-cloud/\n')
  expect(readdirSync(join(workspace, '.nuvro-cloud'))).toEqual([expect.stringMatching(/^helper-/)])
  // A team that works all night must not keep the cloud computer awake.
  writeTree(here, {
    '.nuvro/state/member-loops.json': '{}',
    'nuvro/runs/pass.json': '{}',
    'nuvro/team/ada/now.md': 'Resting',
  })
  expect(await engine.hasLocalChanges(target)).toBe(false)
  for (const written of ['nuvro/team/ada/feedback.md', '.nuvro/commands/prune.md']) {
    writeTree(here, { [written]: 'Prune the roses' })
    expect(await engine.hasLocalChanges(target), written).toBe(true)
    rmSync(join(here, written))
  }
  expect(await engine.status(target)).toMatchObject({ last: { files: 9, skipped: 0 } })
  rmSync(join(here, 'a.txt'))
  expect(await engine.hasLocalChanges(target)).toBe(true)
})

test('secrets, tool folders and what git ignores travel in neither direction', async () => {
  const { here, there, sync } = await folders()
  const shared = {
    '.gitignore': '*.log\n',
    '.env.example': '',
    'lib/.gitignore': 'out/\n',
    'copied/a.txt': '',
  }
  writeTree(here, { ...shared, '.env': '', 'a.log': '', 'node_modules/a': '', 'lib/out/a': '' })
  // A submodule that was copied from elsewhere.
  writeTree(here, { 'copied/.git': 'gitdir: ../nowhere', 'copied/a.log': '' })
  for (const cwd of [here, join(here, 'lib')]) execFileSync('git', ['init', '-q'], { cwd })
  for (const link of ['linked.log', 'lib/out/linked']) symlinkSync('elsewhere', join(here, link))
  const beyondLinks = { 'linked.log/b': '', 'lib/out/linked/b': '' }
  const theirs = { id_rsa: '', 'b.log': '', 'Node_Modules/b': '', 'lib/out/b': '', ...beyondLinks }
  writeTree(there, { ...theirs, ':(odd': '' })
  expect(await sync()).toMatchObject({ ok: true, sent: 4, received: 1, keptOnThisMac: ['.env'] })
  expect(readTree(there)).toEqual({ ...shared, ...theirs, ':(odd': '' })
})

test('nothing leaves a repository while git can’t tell what it ignores', async () => {
  const { home, here, there, sync } = await folders()
  writeTree(here, { '.gitignore': 'prices.txt\n', 'prices.txt': 'Not for the team', 'a.txt': '' })
  execFileSync('git', ['init', '-q'], { cwd: here })
  // As on a Mac whose developer tools wait for an update.
  writeTree(join(home, 'bin'), { git: '#!/bin/sh\necho "Agree to the license first." >&2\nexit 69' })
  chmodSync(join(home, 'bin/git'), 0o755)
  vi.stubEnv('PATH', `${join(home, 'bin')}:${process.env.PATH}`)
  onTestFinished(() => void vi.unstubAllEnvs())
  expect(await sync()).toMatchObject({ ok: false, error: expect.stringContaining('license') })
  expect(readTree(there)).toEqual({})

  vi.unstubAllEnvs()
  expect(await sync()).toMatchObject({ ok: true, sent: 2 })
})

test.each(sides)(
  'a file deleted %s goes to the trash %s, unless it is edited meanwhile',
  async (one, other) => {
    const at = await folders({ gone: 'old', saved: 'old', stays: '' })
    for (const name of ['gone', 'saved']) rmSync(join(at[one], name))
    expect(await at.sync(() => writeTree(at[other], { saved: 'new edit' }))).toMatchObject({
      ok: false,
      different: ['saved'],
    })
    await at.sync()
    expect(at.onBothSides()).toEqual({ saved: 'new edit', stays: '' })
    const kept = readTree(other === 'here' ? join(at.home, '.nuvro') : join(at.workspace, '.nuvro-cloud'))
    expect(Object.entries(kept).filter(([path]) => path.includes('/trash/'))).toEqual([
      [expect.stringMatching(/gone$/), 'old'],
    ])
  },
)

test.each(sides)('what can no longer be synced %s is not taken for deleted %s', async (one, other) => {
  const files = { big: 'small', link: 'file', 'folder/a': 'a', stays: '' }
  const at = await folders(files)
  truncateSync(join(at[one], 'big'), 200 * 2 ** 20 + 1)
  for (const name of ['link', 'folder']) rmSync(join(at[one], name), { recursive: true })
  symlinkSync('stays', join(at[one], 'link'))
  symlinkSync(temporaryFolder(), join(at[one], 'folder'))
  const { ok, removed, skipped } = await at.sync()
  expect([ok, removed, skipped?.sort()]).toEqual([true, 0, ['big', 'folder', 'link']])
  expect(readTree(at[other])).toEqual(files)
  expect(await at.engine.hasLocalChanges(at.target)).toBe(false)

  // The last agreed state is remembered, so this is an edit and no conflict.
  writeTree(at[one], { big: 'small again' })
  expect(await at.sync()).toMatchObject({ ok: true, conflicts: [] })
  expect(readTree(at[other]).big).toBe('small again')
})

test.each(sides)('a file sent from %s never replaces an edit made %s meanwhile', async (one, other) => {
  const at = await folders({ a: 'old' })
  writeTree(at[one], { a: 'first edit' })
  const error = 'File changed during transfer. Sync again to keep both edits.'
  expect(await at.sync(() => writeTree(at[other], { a: 'second edit' }))).toEqual({ ok: false, error })
  expect(readTree(at[other])).toEqual({ a: 'second edit' })
  await at.sync()
  expect(Object.values(at.onBothSides()).sort()).toEqual(['first edit', 'second edit'])
})

test.each(sides)('after an edit %s, a late save of an editor %s is recovered', async (one, other) => {
  const at = await folders({ 'notes/a.md': 'old' })
  const editor = openSync(join(at[other], 'notes/a.md'), 'r+')
  writeTree(at[one], { 'notes/a.md': 'new text' })
  await at.sync()
  writeSync(editor, 'late save')
  closeSync(editor)
  // Then that computer starts anew, and its disk gets another number.
  const history = join(at[other], 'notes', HISTORY)
  for (const name of readdirSync(history)) {
    const file = join(history, name, 'record.json')
    writeFileSync(file, JSON.stringify({ ...JSON.parse(readFileSync(file, 'utf8')), dev: '1' }))
  }
  await at.sync()
  expect(Object.entries(at.onBothSides()).sort()).toEqual([
    [expect.stringMatching(/^notes\/Recovered [0-9a-f-]{36} - a\.md$/), 'late save'],
    ['notes/a.md', 'new text'],
  ])
})

test.each(sides)('a file and a folder that swap their kinds %s do so %s', async one => {
  const at = await folders({ file: '1', 'folder/deep/a': '2' })
  for (const name of ['file', 'folder']) rmSync(join(at[one], name), { recursive: true })
  writeTree(at[one], { 'file/a': '3', folder: '4' })
  expect(await at.sync()).toMatchObject({ ok: true })
  expect(at.onBothSides()).toEqual({ 'file/a': '3', folder: '4' })
})

test.each(sides)('an edit %s pauses when the old version has no room %s', async (one, other) => {
  const at = await folders({ a: 'old' }, 1000)
  writeTree(at[one], { a: 'new text' })
  expect(await at.sync()).toMatchObject({ ok: false, needsConfirm: 'storage' })
  expect(readTree(at[other])).toEqual({ a: 'old' })
})

test('many removals pause the sync, and an emptied side is filled again', async () => {
  const files = Object.fromEntries(Array.from({ length: 40 }, (_, number) => [`f${number}`, '']))
  const { here, sync, onBothSides } = await folders(files)
  for (const name of Object.keys(files).slice(0, 26)) rmSync(join(here, name))
  const error = '26 files would be removed. Nothing was changed.'
  expect(await sync()).toEqual({ ok: false, needsConfirm: 'deletes', deletes: 26, error })
  for (const name of readdirSync(here)) rmSync(join(here, name))
  await sync()
  expect(onBothSides()).toEqual(files)
})

test('nothing deleted comes back while the list of the last sync can’t be read', async () => {
  const { home, here, sync, onBothSides } = await folders({ kept: '', deleted: '' })
  const [name] = readdirSync(join(home, '.nuvro/cloud-folders'))
  const base = join(home, '.nuvro/cloud-folders', name!, 'base.json')
  rmSync(join(here, 'deleted'))
  renameSync(base, `${base}.away`)
  mkdirSync(base)
  expect(await sync()).toMatchObject({ ok: false, error: expect.stringContaining('Nothing was changed') })
  rmdirSync(base)
  renameSync(`${base}.away`, base)
  await sync()
  expect(onBothSides()).toEqual({ kept: '' })
})

test.each<[string, (at: { here: string; there: string; outside: string }) => void]>([
  ['Cloud file changed during transfer. Sync again.', ({ there }) => writeTree(there, { 'in/a': 'other' })],
  [
    'Unsafe target symlink from the cloud: in/a',
    ({ here, outside }) => symlinkSync(outside, join(here, 'in')),
  ],
  [
    'Unsafe dangling symlink target from the cloud: in/a',
    ({ here, outside }) => symlinkSync(join(outside, 'new'), join(here, 'in')),
  ],
  [
    'Unsafe non-file entry from the cloud: in/a',
    ({ there }) => {
      rmSync(join(there, 'in/a'))
      symlinkSync('b', join(there, 'in/a'))
    },
  ],
])('a download stops with: %s', async (error, meanwhile) => {
  const { here, there, sync } = await folders()
  const outside = temporaryFolder()
  writeTree(there, { 'in/a': 'listed' })
  expect(await sync(() => meanwhile({ here, there, outside }))).toEqual({ ok: false, error })
  expect([readTree(here), readdirSync(outside)]).toEqual([{}, []])
})

test.each([
  ['Documents', 'Pick a project folder, not a whole home or system folder.'],
  ['..', 'Pick a project folder, not a whole home or system folder.'],
  ['café', 'That cloud folder name will not work.'],
])('the folder %s is refused', async (name, error) => {
  const { home, engine, workspace } = await folders()
  writeTree(join(home, name), {})
  expect(await engine.sync({ root: join(home, name), binding })).toEqual({ ok: false, error })
  expect(existsSync(join(workspace, '.nuvro-cloud'))).toBe(false)
})

test.each(['cloud', 'local'] as const)('a %s command runs between two syncs', async where => {
  const { engine, target, here, onBothSides } = await folders()
  // Longer than one poll, which ends inside a character.
  const text = '€'.repeat(70_000)
  writeTree(here, { text })
  let output = ''
  const command = "cat text; echo 'made' > made; exit 3"
  const result = await engine.runCommand({ ...target, where, command, onOutput: more => (output += more) })
  expect(result).toMatchObject({ ok: false, exitCode: 3, where, sync: { ok: true } })
  expect(output.endsWith(text)).toBe(true)
  expect(onBothSides().made).toBe('made\n')
})
