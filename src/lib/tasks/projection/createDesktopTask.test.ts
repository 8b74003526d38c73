import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { createDesktopTask } from './createDesktopTask'
import { ensureTaskProjection, taskEpisodesPath, taskProjectionPath } from './taskProjection'

const now = Date.UTC(2025, 0, 31)

function projectNamed(name: string, projection?: object | string) {
  const project = join(temporaryFolder(), name)
  mkdirSync(dirname(taskProjectionPath(project)), { recursive: true })
  const text = typeof projection === 'string' ? projection : JSON.stringify(projection)
  if (projection) writeFileSync(taskProjectionPath(project), text)
  return project
}

const readProjection = (project: string) => JSON.parse(readFileSync(taskProjectionPath(project), 'utf8'))
const readEpisodes = (project: string) =>
  readFileSync(taskEpisodesPath(project), 'utf8')
    .split('\n')
    .filter(Boolean)
    .map(line => JSON.parse(line))

test('a task that a person typed is kept where the tool could not create it', () => {
  const project = projectNamed('my-app')
  const created = createDesktopTask(project, { title: ' Ship it ', tag: ' ', note: 'Before noon' }, now)
  expect(created).toMatchObject({ ok: true, projection: readProjection(project) })
  expect(readProjection(project).tasks).toMatchObject([
    {
      id: expect.stringMatching(/^DTK[A-Z\d]+$/),
      display_id: 'MYA-1',
      title: 'Ship it',
      tag: null,
      created_at: now,
      updated_at: now + 1,
      current_version: 2,
      messages: [{ version: 2, actor: 'human', content: 'Before noon' }],
    },
  ])
  expect(readEpisodes(project)).toMatchObject([
    { version: 1, event_type: 'created', payload: { title: 'Ship it', tag: null }, workspace_root: project },
    { version: 2, event_type: 'message', payload: { content: 'Before noon' }, created_at: now + 1 },
  ])
  expect(createDesktopTask(project, { title: ' ' })).toEqual({ ok: false, error: 'title required' })
})

test("the tool's own projection keeps everything but its surface", () => {
  const theirs = {
    goals: { items: ['Grow'] },
    schema: 'nuvro.task_projection.v1',
    surface: { hidden_done_count: 40 },
    tasks: [
      { display_id: 'MYA-3', status: 'done' },
      { display_id: 'MYA-10' },
      { display_id: 'XYZ-99' },
      null,
    ],
    later: { field: true },
  }
  const project = projectNamed('my-app', theirs)
  createDesktopTask(project, { title: 'Next' }, now)
  const projection = readProjection(project)
  expect(projection).toMatchObject({
    goals: theirs.goals,
    later: theirs.later,
    surface: { hidden_done_count: 0, full_task_count: 5, done_count: 1 },
    tasks: [{ display_id: 'MYA-11' }, ...theirs.tasks],
  })
  expect(Object.keys(projection).slice(0, 5)).toEqual([
    'schema',
    'generated_at',
    'workspace_root',
    'surface',
    'tasks',
  ])
})

test.each([
  ['a', 'AXX-1'],
  ['日本', 'TSK-1'],
])('the folder %s gives its tasks the name %s', (name, display_id) => {
  expect(createDesktopTask(projectNamed(name), { title: 'x' })).toMatchObject({ task: { display_id } })
})

test.each([
  ['half written', '{"schema":"nuvro.task_projection.v1","tasks":[{"title":"Dear'],
  ['of a later release', '{"schema":"nuvro.task_projection.v2","tasks":[]}'],
])('a projection that is %s is set aside, not lost', (_, text) => {
  const project = projectNamed('my-app', text)
  expect(ensureTaskProjection(project, now).tasks).toEqual([])
  expect(readProjection(project).tasks).toEqual([])
  const folder = dirname(taskProjectionPath(project))
  const aside = readdirSync(folder).find(name => name.includes('unreadable'))
  expect(readFileSync(join(folder, aside!), 'utf8')).toBe(text)
})

test('a projection that can’t be read for a moment stays where it is', () => {
  const project = projectNamed('my-app')
  mkdirSync(taskProjectionPath(project))
  expect(() => ensureTaskProjection(project, now)).toThrow('EISDIR')
  expect(readdirSync(dirname(taskProjectionPath(project)))).toEqual(['tasks.projection.json'])
})
