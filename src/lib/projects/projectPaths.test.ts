import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import type { Project } from '../../types'
import { createProjectPaths, pathInsideRoot } from './projectPaths'
import { backgroundWorkNote, protectedProjectFolderForPath } from './protectedFolders'

test('only the folder of a project passes, named as it was added', async () => {
  const folder = temporaryFolder()
  const site = join(folder, 'site')
  mkdirSync(join(site, 'src'), { recursive: true })
  symlinkSync(site, join(folder, 'link'))
  const projects = [{ id: 'cloud' }, { id: 'site', path: site }] as Project[]
  const { safeProjectPathAsync } = createProjectPaths({
    readProjectsAsync: async () => projects,
    neighbours: { tasks: { taskDiscoveryRoots: () => [folder] } },
  })
  for (const path of [site, `${site}/`, `${folder}/./site`])
    expect(await safeProjectPathAsync(path)).toBe(site)
  const others = [
    `${site}/src`,
    `${folder}/site/../site`,
    join(folder, 'link'),
    relative('/', site),
    '',
    7,
    null,
  ]
  for (const path of others) expect(await safeProjectPathAsync(path)).toBeNull()
  rmSync(site, { recursive: true })
  writeFileSync(site, '')
  expect(await safeProjectPathAsync(site)).toBeNull()
})

test('tasks are read in projects, and in set-up folders where projects lie', async () => {
  const [code, elsewhere] = [temporaryFolder(), temporaryFolder()] as const
  const [project, setUp, plain, strange] = [
    join(elsewhere, 'project'),
    join(code, 'set-up'),
    join(code, 'plain'),
    join(elsewhere, 'strange'),
  ] as const
  for (const folder of [project, plain, setUp, strange]) mkdirSync(folder)
  for (const folder of [setUp, strange]) {
    mkdirSync(join(folder, '.nuvro/state'), { recursive: true })
    writeFileSync(join(folder, '.nuvro/state/tasks.projection.json'), '{}')
  }
  const { safeTaskProjectPathAsync } = createProjectPaths({
    readProjectsAsync: async () => [{ path: project }] as Project[],
    neighbours: { tasks: { taskDiscoveryRoots: () => [code] } },
  })
  const answers = await Promise.all([project, setUp, plain, strange].map(safeTaskProjectPathAsync))
  expect(answers).toEqual([project, setUp, null, null])
})

test.each([
  ['/a/b', '/a/b', true],
  ['/a/b/c', '/a/b', true],
  ['/a/bc', '/a/b', false],
  ['/a', '/a/b', false],
  ['/a/b/..cache', '/a/b', false],
])('%s lies in %s: %s', (path, root, isInside) => {
  expect(pathInsideRoot(path, root)).toBe(isInside)
})

test.each([
  ['/home/ada/Documents', 'linux', 'Documents'],
  ['/home/ada/Documents/site/src', 'linux', 'Documents'],
  ['/home/ada/Documents-old/site', 'linux', null],
  ['/home/ada/documents/site', 'linux', null],
  ['/home/ada/documents/site', 'darwin', 'Documents'],
  ['/home/ada/Library/Mobile Documents/site', 'darwin', 'iCloud Drive'],
  ['/home/ada/code', 'darwin', null],
] as const)('%s on %s lies in the protected folder %s', (path, platform, label) => {
  expect(protectedProjectFolderForPath(path, '/home/ada', platform)).toBe(label)
})

test.each([
  ['/Users/ada/Documents/site', /out of Documents\. Give "node" Full Disk Access/],
  ['/Volumes/Backup/site', /out of other disks/],
  ['/Users/ada/Library/CloudStorage/Drive/site', /out of cloud drives/],
  ['/Users/ada/code/site', /^$/],
])('what launchd may do in %s is told', (path, note) => {
  expect(backgroundWorkNote([path], '/Users/ada', 'darwin')).toMatch(note)
})
