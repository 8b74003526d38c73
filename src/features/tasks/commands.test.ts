import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tasksAtWork } from '../../../test/support/tasksAtWork'

const proof = 'test passed'
const refusal = (error: unknown) => ({ ok: false, error })

/** Asks as a page may, with any fields at all, about the task `t1`. */
function withOneTask(options?: { loginName: string }) {
  const at = tasksAtWork(options)
  at.giveTasks([{ id: 't1', title: 'Sow', status: 'review', review: { next_task: 'Water' } }])
  const ask = (member: string, fields?: object) =>
    Reflect.get(at.tarquen, member)({ projectPath: at.projectPath, taskId: 't1', ...fields })
  return { ...at, ask }
}

test('a task is created, claimed, finished with proof and accepted', async () => {
  const { tarquen, projectPath, commands, tool } = tasksAtWork()
  const created = await tarquen.createTask({
    projectPath,
    title: ' Sow beans ',
    tag: 'beds',
    note: 'Two rows',
  })
  expect(created).toMatchObject({
    ok: true,
    task: { title: 'Sow beans', tag: 'beds', messages: [{ actor: 'human', content: 'Two rows' }] },
    projection_summary: { tasks: 1, statuses: { open: 1 } },
  })
  const task = { projectPath, taskId: created.task_id! }
  await tarquen.claimTask(task)
  expect(await tarquen.claimTask({ ...task, owner: 'ada' })).toEqual(
    refusal(expect.stringContaining('already_claimed')),
  )
  await tarquen.finishTask({ ...task, proof, lesson: 'Soak them', actor: 'nuvro' })
  expect(await tarquen.readTaskDetail(task)).toMatchObject({
    ok: true,
    task: { id: task.taskId, claimed_by: 'nuvro', review: { proof, lesson: 'Soak them' } },
  })
  await tarquen.reviewTask({ ...task, proof, next: 'Water', createNext: true })
  expect((await tarquen.readTaskProjection(projectPath)).projection?.tasks).toMatchObject([
    { title: 'Water', status: 'open' },
    { title: 'Sow beans', status: 'done', review: { reward: 1 } },
  ])
  expect(
    commands()
      .map(([verb]) => verb)
      .join(' '),
  ).toBe('new say claim claim finish show review')
  expect(tool.calls()[0]?.env).toMatchObject({ NUVRO_SKIP_UPDATE_CHECK: '1' })
})

test.each([
  [
    'readTaskCurrent',
    {
      as: 'ada',
      review_actor: 'bo',
      tag: true,
      status: false,
      scope: { goal_id: 'g', status: 'open', all: true },
    },
    'current --json --as ada --reviewer bo --goal-id g --status false --all',
  ],
  [
    'readTaskQueue',
    { reviewState: ' due ', scope: { tag: 'x', limit: 3.9 } },
    'queue --json --tag x --review-state due --limit 3',
  ],
  ['readTaskPage', {}, 'page t1 --json'],
  [
    'delegateTask',
    { title: 'Weed', owner: '@bo', via: 'post', note: 'soon' },
    'delegate Weed --to @bo --via local --note soon --json',
  ],
  ['backlogTask', { note: 'frost' }, 'backlog t1 --as human --reason frost --json'],
  [
    'stopTask',
    { note: 'frost', actor: 'ada' },
    'say t1 frost --as ada --json done t1 --failed --as ada --json',
  ],
  [
    'reviewTask',
    { proof: 'tsc', reward: 0, actor: ' ' },
    'review t1 --reward 0 --proof tsc --as human --json',
  ],
  ['reviseTask', { note: 'deeper' }, 'revise t1 --note deeper --as human --json'],
  ['startTaskReviewChat', { dryRun: true }, 'review-chat t1 --as codex-review --dry-run --json'],
  ['continueTaskWork', {}, 'continue-work t1 --as codex --json'],
  [
    'autoAcceptCertified',
    { acceptAll: false, limit: 2.7 },
    'auto-accept-certified --confirm-human-accept --as robin --limit 2 --json',
  ],
])('%s with %j runs %s', async (member, fields, line) => {
  const { ask, commands } = withOneTask()
  expect(await ask(member, fields)).toMatchObject({ ok: true })
  expect(commands().flat()).toEqual(line.split(' '))
})

test('a login name that is no actor does not keep a person from accepting', async () => {
  const { ask, commands } = withOneTask({ loginName: 'robin@work' })
  await ask('autoAcceptCertified')
  expect(commands()[0]?.join(' ')).toBe(
    'auto-accept-certified --confirm-human-accept --as human --all --json',
  )
})

test.each([
  ['readTaskQueue', { scope: { goalId: '--all' } }, 'goalId cannot start with --'],
  ['readTaskPage', { taskId: '--help' }, 'invalid task id'],
  ['claimTask', { owner: 'ada lovelace' }, 'invalid actor'],
  ['noteTask', { taskId: '', note: '' }, 'task id required'],
  ['noteTask', { note: ' ', actor: '?' }, 'note required'],
  ['backlogTask', { note: ' --all', actor: '?' }, 'reason cannot start with --'],
  ['stopTask', { note: '--all' }, 'note cannot start with --'],
  [
    'finishTask',
    { proof: 'done' },
    'meaningful proof required: proof must name what was verified, changed, approved, or produced',
  ],
  ['finishTask', { proof: `-- ${proof}` }, 'proof cannot start with --'],
  ['reviewTask', { reward: '--1' }, 'reward cannot start with --'],
  ['reviewTask', {}, 'meaningful proof required: proof required'],
  ['reviseTask', {}, 'revision note required'],
  ['delegateTask', { title: '--help' }, 'owner required'],
  ['delegateTask', { title: 'Weed', owner: '--all' }, 'owner cannot start with --'],
  ['createTask', { title: ' ' }, 'title required'],
  ['createTask', { title: '--help' }, 'title cannot start with --'],
  ['createTask', { title: 'Weed', projectPath: '/' }, 'invalid project'],
  ['claimTask', { projectPath: '/' }, 'invalid project'],
])('%s with %j starts nothing: %s', async (member, fields, error) => {
  const { ask, runs } = withOneTask()
  expect(await ask(member, fields)).toEqual(refusal(error))
  expect(runs).not.toHaveBeenCalled()
})

test.each([
  ['readTaskPage', 'page', 'does nothing', 'invalid task page output'],
  ['readTaskDetail', 'show', 'does nothing', 'invalid task detail output'],
  ['readTaskDetail', 'show', 'prints a banner', expect.stringMatching(/^invalid nuvro task output: ╭/)],
  ['stopTask', 'say', 'refuses', 'nuvro: the task store is locked by another process'],
] as const)('%s goes no further when `%s` %s', async (member, verb, failure, error) => {
  const { ask, tool, commands } = withOneTask()
  tool.fail({ [`task ${verb}`]: failure })
  expect(await ask(member, { note: 'frost' })).toEqual(refusal(error))
  expect(commands()).toHaveLength(1)
})

test('a tool that hangs is given up, and a task that it may have stored is not stored again', async () => {
  const { ask, tool, hurry, runs, storedTasks } = withOneTask()
  tool.fail({ 'task new': 'hangs', 'task page': 'hangs' })
  hurry()
  expect(await Promise.all([ask('createTask', { title: 'Weed' }), ask('readTaskPage')])).toMatchObject([
    { ok: false, timedOut: true, uncertainCommit: true },
    { ok: false, timedOut: true, uncertainCommit: false },
  ])
  const limits = runs.mock.calls.map(([, args, options]) => [args.includes('new'), options?.timeoutMs])
  expect(Object.fromEntries(limits)).toEqual({ true: 45_000, false: 15_000 })
  expect(storedTasks()).toHaveLength(1)
})

test.each([
  [
    'refuses',
    'new',
    { ok: true, desktop_fallback: true, cli_error: expect.stringContaining('locked') },
    ['Soon'],
  ],
  ['refuses', 'say', { ok: true, task: { title: 'Weed' } }, []],
  ['prints a banner', 'new', { ok: false, uncertainCommit: true }, []],
] as const)('a new task is stored once when the tool %s at `%s`', async (failure, verb, answer, notes) => {
  const { ask, tool, storedTasks } = withOneTask()
  tool.fail({ [`task ${verb}`]: failure })
  expect(await ask('createTask', { title: 'Weed', note: 'Soon' })).toMatchObject(answer)
  expect(storedTasks()).toMatchObject([
    { title: 'Weed', messages: notes.map(content => ({ content })) },
    { id: 't1' },
  ])
})

test('a task that the tool could not take is given to it once it has written its own tasks again', async () => {
  const { ask, tarquen, projectPath, tool, giveTasks, storedTasks, commands } = withOneTask()
  tool.fail({ 'task new': 'refuses' })
  await ask('createTask', { title: 'Weed', note: 'Soon' })
  tool.fail({})
  await tarquen.readTaskProjection(projectPath)
  giveTasks([{ id: 't1' }])
  await tarquen.readTaskProjection(projectPath)
  await expect.poll(() => commands().at(-1), { timeout: 20_000 }).toContain('say')
  await expect
    .poll(storedTasks)
    .toMatchObject([{ title: 'Weed', messages: [{ content: 'Soon' }] }, { id: 't1' }])
  await tarquen.readTaskProjection(projectPath)
  expect(commands().filter(([verb]) => verb === 'new')).toHaveLength(2)
})

test('neither a task that the tool refuses nor an older one of the same title holds back the others', async () => {
  const { tarquen, projectPath, tool, runs, giveTasks, storedTasks, commands } = tasksAtWork()
  const older = { id: 't1', title: 'Weed', status: 'done', created_at: 1 }
  giveTasks([older])
  tool.fail({ 'task new': 'refuses' })
  for (const title of ['Rake', 'Weed']) await tarquen.createTask({ projectPath, title })
  tool.fail({})
  const run = runs.getMockImplementation()!
  const refused = { status: 1, stdout: '', stderr: 'no such tag', error: undefined, timedOut: false }
  runs.mockImplementation(async (command, args, options) =>
    args.includes('Rake') ? ({ ...refused } as never) : run(command, args, options),
  )
  giveTasks([older])
  await tarquen.readTaskProjection(projectPath)
  await expect
    .poll(storedTasks, { timeout: 20_000 })
    .toMatchObject([{ title: 'Weed', status: 'open' }, older])
  expect(commands()).toHaveLength(3)
})

test('a big project’s answer is read whole', async () => {
  const { tarquen, projectPath, giveTasks } = tasksAtWork()
  giveTasks(Array.from({ length: 500 }, (_, index) => ({ id: `t${index}`, title: 'x'.repeat(1000) })))
  const created = await tarquen.createTask({ projectPath, title: 'Weed' })
  expect(created).toMatchObject({ ok: true, projection_summary: { statuses: { open: 1, unknown: 500 } } })
})

test('a checkout that is no project takes tasks once it has the product’s folder', async () => {
  const { tarquen, home, write, storedTasks } = tasksAtWork()
  write({ 'code/shed/nuvro/nuvro.md': '', 'code/bare/README.md': '', 'elsewhere/nuvro/nuvro.md': '' })
  const create = (folder: string, title: string) =>
    tarquen.createTask({ projectPath: join(home, folder), title })
  for (const folder of ['code/bare', 'elsewhere']) {
    expect(await create(folder, 'No')).toEqual(refusal('invalid project'))
    expect(existsSync(join(home, folder, '.nuvro'))).toBe(false)
  }
  expect(await create('code/shed', 'First')).toMatchObject({
    desktop_fallback: true,
    cli_error: 'invalid project',
  })
  expect(await create('code/shed', 'Second')).not.toHaveProperty('desktop_fallback')
  expect(storedTasks('code/shed')).toMatchObject([{ title: 'Second' }, { title: 'First' }])
})

test('a task that can be written nowhere is not told as created', async () => {
  const { tarquen, projectPath, write } = tasksAtWork()
  write({ 'garden/.nuvro': 'a file in the folder’s place' })
  await expect(tarquen.createTask({ projectPath, title: 'Weed' })).rejects.toThrow('ENOTDIR')
})
