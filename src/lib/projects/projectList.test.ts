import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import type { Project } from '../../types'
import { createFileQueue } from '../base/files/fileQueue'
import { createProjectList } from './projectList'
import { createPersonalCloudProject } from './projectRows'

const row = (id: string, fields: object = {}): Project => ({
  id,
  kind: 'local',
  name: id,
  addedAt: 1,
  ...fields,
})
const idsOf = (projects: Project[]) => projects.map(({ id }) => id)

function projectsIn(dataFolder = temporaryFolder()) {
  const file = join(dataFolder, 'projects.json')
  const clock = { time: 5000 }
  const refresh = vi.fn(async () => {})
  const list = createProjectList({
    dataFolder,
    ...createFileQueue(),
    neighbours: { cloudFolders: { refresh } },
    whoIsIn: async () => '',
    now: () => clock.time,
  })
  return { ...list, dataFolder, file, clock, refresh }
}

test('changes that meet all land, and a reader waits for them', async () => {
  const { writeProjects, readProjectsAsync, file, refresh } = projectsIn()
  expect(await readProjectsAsync()).toEqual([])
  const ids = ['a', 'b', 'c']
  const changes = ids.map(id => writeProjects(async projects => [...projects, row(id)]))
  expect(idsOf(await readProjectsAsync())).toEqual(ids)
  await Promise.all(changes)
  expect(readFileSync(file, 'utf8')).toBe(
    JSON.stringify(
      ids.map(id => row(id)),
      null,
      2,
    ),
  )
  expect(refresh).toHaveBeenCalledTimes(3)
})

test('the file is read once a second, and what a reader does to its rows stays with it', async () => {
  const { readProjectsAsync, file, clock } = projectsIn()
  writeFileSync(file, '[{"id":"a","name":"Site","later":{"field":1}}]')
  const [mine] = await readProjectsAsync()
  mine!.name = 'changed'
  writeFileSync(file, '[]')
  clock.time += 999
  expect(await readProjectsAsync()).toEqual([{ id: 'a', kind: 'local', name: 'Site', later: { field: 1 } }])
  clock.time += 1
  expect(await readProjectsAsync()).toEqual([])

  writeFileSync(file, '[{"id":"b"}]')
  clock.time -= 3_600_000
  expect(await readProjectsAsync(), 'after the clock was set back').toHaveLength(1)
})

test.each(['[{"id":"a"', '{"projects":[]}', ''])(
  'a damaged list is told, refuses every check and is kept when a new one begins: %s',
  async damaged => {
    const { listProjects, readProjectsAsync, renameProject, writeProjects, dataFolder, file } = projectsIn()
    writeFileSync(file, damaged)
    await expect(listProjects()).rejects.toThrow('projects.json is unreadable.')
    await expect(renameProject('a', 'Site')).rejects.toThrow('unreadable')
    expect(await readProjectsAsync()).toEqual([])
    expect(readFileSync(file, 'utf8')).toBe(damaged)

    await writeProjects(projects => [row('new'), ...projects])
    expect(idsOf(await listProjects())).toEqual(['new'])
    const aside = readdirSync(dataFolder).find(name => name.includes('unreadable'))
    expect(readFileSync(join(dataFolder, aside!), 'utf8')).toBe(damaged)
  },
)

test('a list that is damaged while the application runs goes on', async () => {
  const { writeProjects, listProjects, dataFolder, file, clock } = projectsIn()
  await writeProjects(() => [row('a')])
  writeFileSync(file, '[{')
  clock.time += 1000
  expect(idsOf(await listProjects())).toEqual(['a'])
  await writeProjects(projects => [...projects, row('b')])
  expect(idsOf(JSON.parse(readFileSync(file, 'utf8')))).toEqual(['a', 'b'])
  expect(readdirSync(dataFolder)).toHaveLength(2)
})

test('a change that the disk refuses fails, and the list stays as it was', async () => {
  const { writeProjects, listProjects, file, clock } = projectsIn()
  mkdirSync(file)
  await expect(writeProjects(() => [row('a')])).rejects.toThrow('EISDIR')
  clock.time += 1000
  await expect(listProjects()).rejects.toThrow('EISDIR')
})

test('the person orders and names the projects', async () => {
  const { writeProjects, reorderProjectsByIdAsync, renameProject, listProjects } = projectsIn()
  await writeProjects(() => ['a', 'b', 'c'].map(id => row(id)))
  expect(idsOf(await reorderProjectsByIdAsync(['b', 'x', 'b', 7, 'a']))).toEqual(['b', 'a', 'c'])
  expect(idsOf(await reorderProjectsByIdAsync('c'))).toEqual(['b', 'a', 'c'])

  expect(await renameProject('b', `  ${'n'.repeat(300)}`)).toBe(true)
  expect(await renameProject('a', '   ')).toBe(true)
  expect(await renameProject('x', 'Nobody')).toBe(false)
  expect((await listProjects()).map(({ name }) => name)).toEqual(['n'.repeat(200), 'a', 'c'])
})

test.each([
  [undefined, 'My workspace'],
  ['   ', 'My workspace'],
  ['n'.repeat(100), 'n'.repeat(80)],
])('a personal project called %j gets a name that fits', (given, name) => {
  const project = createPersonalCloudProject(given, 1_700_000_000_000)
  expect(project).toMatchObject({ kind: 'cloud', name })
  expect(project.id).toMatch(/^personal_loyw3v28_[a-z\d]{5}$/)
})

test('a row with wrong fields costs only those', async () => {
  const { listProjects, file } = projectsIn()
  const wrong = { id: 5, name: { a: 1 }, path: 7, later: 'kept' }
  writeFileSync(
    file,
    JSON.stringify([wrong, { id: 'b', path: '/home/jo/book' }, { name: 'No id' }, row('c')]),
  )
  expect(await listProjects()).toEqual([
    { id: '5', kind: 'local', name: '5', later: 'kept' },
    { id: 'b', kind: 'local', name: 'book', path: '/home/jo/book' },
    row('c'),
  ])
})
