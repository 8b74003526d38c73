import { mkdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createApprovedPaths } from './approvedPaths'

test('a link made a moment after its path was checked is seen for what it is', async () => {
  const folder = temporaryFolder()
  const { canonicalExistingPathAsync } = createApprovedPaths({ userDataFolder: folder })
  const notes = join(folder, 'notes')
  expect(await canonicalExistingPathAsync(notes)).toBe(notes)
  const elsewhere = temporaryFolder()
  symlinkSync(elsewhere, notes)
  expect(await canonicalExistingPathAsync(notes)).toBe(elsewhere)
})

test('an approved folder is looked up once in five seconds', async () => {
  const folder = temporaryFolder()
  let time = 0
  const { canonicalRootPath } = createApprovedPaths({ userDataFolder: folder, now: () => time })
  const [old, moved, link] = [join(folder, 'old'), join(folder, 'moved'), join(folder, 'link')] as const
  mkdirSync(old)
  symlinkSync(old, link)
  expect(await canonicalRootPath(link)).toBe(old)
  renameSync(old, moved)
  rmSync(link)
  symlinkSync(moved, link)
  time = 4999
  expect(await canonicalRootPath(link)).toBe(old)
  time = 5000
  expect(await canonicalRootPath(link)).toBe(moved)
})

test('files approved in earlier runs are read once, and only whole paths count', async () => {
  const folder = temporaryFolder()
  const file = join(folder, 'selected-files.json')
  writeFileSync(file, JSON.stringify(['/home/ada/plan.md', 'plan.md', 7]))
  const { loadApprovedFilePathsAsync, sessionApprovedReadPaths } = createApprovedPaths({
    userDataFolder: folder,
  })
  await Promise.all([loadApprovedFilePathsAsync(), loadApprovedFilePathsAsync()])
  writeFileSync(file, JSON.stringify(['/home/ada/later.md']))
  await loadApprovedFilePathsAsync()
  expect([...sessionApprovedReadPaths]).toEqual(['/home/ada/plan.md'])
})

test.each(['{"path": "/a"}', 'not json', null])(
  'saved approvals that are none approve nothing: %s',
  async text => {
    const folder = temporaryFolder()
    if (text) writeFileSync(join(folder, 'selected-files.json'), text)
    const { loadApprovedFilePathsAsync, sessionApprovedReadPaths } = createApprovedPaths({
      userDataFolder: folder,
    })
    await loadApprovedFilePathsAsync()
    expect(sessionApprovedReadPaths.size).toBe(0)
  },
)

test('a folder granted earlier is approved as it is written', () => {
  const { approveReadRootWithoutFs, sessionApprovedReadRoots } = createApprovedPaths({ userDataFolder: '/' })
  for (const path of ['notes', '', null]) approveReadRootWithoutFs(path)
  expect([...sessionApprovedReadRoots]).toEqual([resolve('notes')])
})

test('a project is the same through a link', async () => {
  const folder = temporaryFolder()
  const { sameProjectPathAsync } = createApprovedPaths({ userDataFolder: folder })
  const [project, link] = [temporaryFolder(), join(folder, 'link')] as const
  symlinkSync(project, link)
  expect(await sameProjectPathAsync(link, `${project}/`)).toBe(true)
  expect(await sameProjectPathAsync(link, folder)).toBe(false)
  expect(await sameProjectPathAsync('', '')).toBe(false)
})
