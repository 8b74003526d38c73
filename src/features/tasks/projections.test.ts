import { symlinkSync } from 'node:fs'
import { join, relative } from 'node:path'
import { expect, test } from 'vitest'
import { tasksAtWork } from '../../../test/support/tasksAtWork'
import { readMissionLinesForSurface } from '../../lib/tasks/surface/missionSurfaceShape'

const STATE = 'garden/.nuvro/state'

const times = <Item>(count: number, make: (number: number) => Item) =>
  Array.from({ length: count }, (_, index) => make(index + 1))

const lines = (...records: unknown[]) =>
  records.map(record => (typeof record === 'string' ? record : JSON.stringify(record))).join('\r\n')

function garden() {
  const at = tasksAtWork()
  return { ...at, read: async () => (await at.tarquen.readTaskProjection(at.projectPath)).projection! }
}

test('a window gets the open work and what was done last, and is told how much is left out', async () => {
  const { giveTasks, read } = garden()
  const done = times(20, n => ({ id: `d${n}`, status: 'done', [n % 2 ? 'done_at' : 'updated_at']: n }))
  const streams = [{ objective: 'Beans', tasks: [{ id: 'o1' }, {}] }, { task_ids: times(100, String) }]
  giveTasks([...done, null, ...times(3, n => ({ id: `o${n}`, status: 'open' }))], { streams })
  const shown = await read()
  expect(shown.tasks.map(({ id }) => id).join(' ')).toBe('o1 o2 o3 d20 d19 d18 d17 d16 d15 d14 d13')
  expect(shown.surface).toMatchObject({
    compact: true,
    full_task_count: 23,
    visible_task_count: 11,
    hidden_done_count: 12,
  })
  expect(shown.streams).toEqual([{ objective: 'Beans', task_ids: ['o1'] }, { task_ids: times(80, String) }])
  expect(shown.surface).not.toHaveProperty('mission_count')
})

test('a task keeps the end of its history, and the feed tells the newest of all', async () => {
  const { giveTasks, read } = garden()
  const events = [
    ...times(12, version => ({
      version,
      event_type: 'message',
      payload: { content: 'Hm' },
      created_at: version,
    })),
    { version: 13, event_type: 'claimed', created_at: 13 },
    {
      version: 14,
      event_type: 'reviewed',
      actor: 'human',
      payload: { proof: 'test\npassed' },
      created_at: 15,
    },
  ]
  const messages = times(10, version => ({ version, content: 'x'.repeat(900), meta: {} }))
  const stored = { task_id: 'other', content: 'Stored', created_at: 14 }
  const task = { id: 't1', title: 'Sow', status: 'claimed', claimed_by: 'ada', events, messages }
  giveTasks([task], { tuskel: { feed: [{ content: 'About no task', created_at: 99 }, stored] } })
  const { tasks, tuskel } = await read()
  expect(tasks[0]?.events.map(({ version, payload }) => payload ?? version)).toEqual([10, 11, 12, 13, 14])
  expect(tasks[0]?.messages).toEqual(
    times(6, n => ({ version: n + 4, actor: null, content: `${'x'.repeat(797)}...` })),
  )
  expect(tuskel?.feed).toMatchObject([
    {
      task_id: 't1',
      task_title: 'Sow',
      kind: 'result',
      actor: 'human',
      content: 'test passed',
      channel: 'tasks',
    },
    stored,
    {
      kind: 'claim',
      actor: 'ada',
      content: 'claimed',
      metadata: { tuskel: { task_key: 't1', status: 'claimed' } },
    },
    ...times(9, n => ({ kind: 'note', created_at: 13 - n })),
  ])
})

test('the newest missions and steering lines come with the tasks, each as it was last written', async () => {
  const { giveTasks, write, read, projectPath } = garden()
  const mission = (id: string, more?: object) => ({
    schema: 'nuvro.mission.v1',
    id,
    objective: 'Grow',
    ...more,
  })
  const steering = { schema: 'nuvro.steering.v1', id: 's1' }
  giveTasks([])
  write({
    [`${STATE}/missions.jsonl`]: lines(
      ...times(60, n => mission(`m${n}`, { owner: 'ada', created_at: `${1900 + n}` })),
      '{"torn',
      mission('m1', {
        updated_at: '2025',
        always_on: 'yes',
        last_tick_at: '2025',
        verifier_result: { status: 0 },
      }),
      mission('m1', { objective: '' }),
      mission('other', { schema: 'nuvro.mission.v2' }),
    ),
    [`${STATE}/steering.jsonl`]: lines(steering, 'torn', {
      ...steering,
      id: 's2',
      created_at: '2025',
      scope: { member: 'ada', more: 1 },
      memory: times(10, () => 'x'.repeat(200)),
    }),
  })
  const shown = await read()
  expect(shown.surface).toMatchObject({
    mission_count: 50,
    mission_total: 60,
    steering_count: 2,
    done_limit: 8,
  })
  expect(shown.missions?.slice(0, 2)).toMatchObject([
    {
      id: 'm1',
      owner: null,
      status: 'planning',
      always_on: false,
      last_tick_at: '2025',
      verifier_result: { status: 0, passed: false, stdout: '' },
    },
    { id: 'm60', owner: 'ada', verifier_result: null },
  ])
  expect(shown.steering).toMatchObject([
    { id: 's2', scope: { member: 'ada', project: null }, memory: times(8, () => `${'x'.repeat(177)}...`) },
    { id: 's1', status: 'active', raw: null, scope: null },
  ])
  expect((await readMissionLinesForSurface(projectPath)).missions.at(-1)?.id).toBe('m2')
})

test.each([
  ['garden', undefined, 'missing projection'],
  ['garden', '{"schema":"another","tasks":[]}', 'invalid projection'],
  ['garden', '{"schema"', expect.stringContaining('JSON')],
  ['code/shed', '{"schema":"nuvro.task_projection.v1","tasks":[]}', 'invalid project'],
])('%s with %s has no tasks to show', async (folder, text, error) => {
  const { tarquen, home, write } = tasksAtWork()
  if (text) write({ [`${folder}/.nuvro/state/tasks.projection.json`]: text })
  expect(await tarquen.readTaskProjection(join(home, folder))).toEqual({ projection: null, error })
})

test('tasks are found where checkouts lie, once each and not too deep', async () => {
  const { tarquen, home, write, giveTasks } = tasksAtWork()
  const found = ['dedir/shed', 'projects/a/b/c/d', 'projects/other/inner']
  const unseen = [
    'garden',
    'dedir/shed/inner',
    'projects/a/b/c/e/f',
    'projects/node_modules/x',
    'projects/.cache',
  ]
  for (const folder of [...found, ...unseen]) giveTasks([{ id: 't1' }], { folder })
  write({ 'projects/other/.nuvro/state/tasks.projection.json': '{"schema":"another"}' })
  symlinkSync(join(home, 'garden'), join(home, 'projects/link'))
  symlinkSync(join(home, 'projects'), join(home, 'code'))
  const discovered = await tarquen.discoverTaskProjections()
  expect(discovered.map(({ project }) => relative(home, project.path)).sort()).toEqual(found)
  expect(discovered[0]).toMatchObject({
    project: { id: expect.stringMatching(/^discovered:[\w-]+$/), name: 'shed', addedAt: 0 },
    projection: { tasks: [{ id: 't1', events: [] }] },
  })

  times(90, n => giveTasks([], { folder: `dedir/many/${n}` }))
  expect(await tarquen.discoverTaskProjections()).toHaveLength(80)
})
