import { existsSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { eventually, loopsAtWork, progressLine, type ScriptedTick } from '../../../test/support/loopsAtWork'

const STOP = '.nuvro/state/member-loops/scout.stop.json'

function withTick(tick: ScriptedTick) {
  const at = loopsAtWork()
  at.scriptTick(tick)
  at.write({ [STOP]: '{}' })
  return {
    ...at,
    operate: (opts = {}) =>
      at.tarquen.runMemberOperate(at.root, 'scout', { ...opts, ...at.confirmed('member-operate') }),
    isStopped: () => existsSync(join(at.root, STOP)),
    isAtWork: () => eventually(() => at.events.some(({ type }) => type === 'progress')),
  }
}

test('a tick shows its progress, runs alone, and answers what the script printed', async () => {
  const stderr = [progressLine('Reading'), 'a warning', progressLine('x').slice(0, -1)]
  const at = withTick({ stderr, until: 'go', payload: { status: 'worked', receipt_path: 'r.json' } })
  const { operate, tarquen, root, events } = at
  const running = operate({ agent: 'grok', model: 'm-1', forceWake: true, maxWallSeconds: 7200 })
  await at.isAtWork()
  const runId = events[0]?.runId
  expect(await operate()).toMatchObject({
    code: 'already_running',
    error: 'scout is already running a tick.',
  })
  expect(await tarquen.getMemberOperateStatus(root, 'scout')).toEqual({ ok: true, running: true, runId })
  expect(await tarquen.getMemberOperateStatus(root, 'bob', runId)).toEqual({
    ok: true,
    running: false,
    runId: null,
  })
  expect(await tarquen.stopMemberOperate(root, 'bob', runId)).toMatchObject({ code: 'not_running' })

  at.write({ go: '' })
  expect(await running).toMatchObject({ ok: true, status: 'worked', receiptPath: 'r.json' })
  expect(events.map(({ line, progress }) => line ?? progress?.text)).toEqual([
    'Started one scout tick.',
    'Reading',
    'scout tick finished (code 0).',
  ])
  expect(at.logTelemetry).toHaveBeenCalledWith(
    'member_work_card',
    expect.objectContaining({ ok: true, progressEvents: 1 }),
  )
  expect(at.isStopped()).toBe(false)
  // The desk shows that it ended.
  expect((await at.desks.read()).messages).toMatchObject([{ pending: false, meta: { memberRun: { runId } } }])
  expect(await operate({ maxWallSeconds: 'long' })).toMatchObject({ ok: true })
  expect(at.ticks()).toEqual([
    'scout --json --execute --confirm-autonomy-policy --agent grok --model m-1 --force --max-wall 1800',
    'scout --json --execute --confirm-autonomy-policy --agent codex --max-wall 900',
  ])
})

test('work given in words waits until the member is free, and reaches the run whole', async () => {
  const { operate, isAtWork, write, read, ticks, events, isStopped } = withTick({
    stderr: [progressLine('Reading')],
    until: 'go',
    payload: {},
  })
  const first = operate()
  await isAtWork()
  const ask = `Water the beans\n${'slowly '.repeat(100)}`
  const second = operate({ ask })
  await eventually(() => !isStopped())
  expect(ticks()).toHaveLength(1)

  write({ go: '' })
  expect(await Promise.all([first, second])).toMatchObject([{ ok: true }, { ok: true }])
  const file = /--handoff-file .*(\.nuvro\/.*\.json)$/.exec(ticks()[1]!)![1]!
  expect(JSON.parse(read(file))).toMatchObject({ from: 'nuvro', to: 'scout', ask })
  expect(events.filter(({ type }) => type === 'started').map(event => event.ask)).toEqual([undefined, ask])
})

test('a stop calls off the work that still waits for the member', async () => {
  const { operate, isAtWork, tarquen, root, ticks, write } = withTick({
    stderr: [progressLine('Reading')],
    until: 'go',
    payload: {},
  })
  const first = operate()
  await isAtWork()
  const second = operate({ ask: 'Water the beans' })
  await tarquen.stopMemberLoop(root, 'scout')
  expect(await second).toMatchObject({ ok: false, error: 'Stopped before this could begin.' })
  write({ go: '' })
  await first
  expect(ticks()).toHaveLength(1)
})

test('work that finds the member taken by another process starts nothing until it is free', async () => {
  const { operate, root, write, ticks } = withTick({ payload: {} })
  const lease = '.nuvro/state/member-loops/scout.lock.json'
  write({ [lease]: JSON.stringify({ pid: process.pid, expires_at_ms: Date.now() + 600_000 }) })
  const timers = vi.spyOn(globalThis, 'setTimeout')
  onTestFinished(() => timers.mockRestore())
  const work = operate({ ask: 'Water the beans' })
  const pause = () => timers.mock.calls.find(([, delay]) => delay === 10_000)
  await eventually(pause)
  expect(ticks).toThrow('ENOENT')
  rmSync(join(root, lease))
  pause()![0]()
  expect(await work).toMatchObject({ ok: true })
  expect(ticks()).toHaveLength(1)
})

test('only a tick that does nothing needs no confirmation, and it leaves the stop in place', async () => {
  const { tarquen, root, ticks, isStopped, scripts, operate } = withTick({ payload: {} })
  expect(await tarquen.runMemberOperate(root, 'scout')).toMatchObject({
    code: 'confirm_autonomy_policy_required',
  })
  await tarquen.runMemberOperate(root, 'scout', { execute: false, maxWallSeconds: 5 })
  expect(ticks()).toEqual(['scout --json --agent codex --max-wall 30'])
  expect(isStopped()).toBe(true)
  scripts.scriptPath.mockReturnValue('/nowhere')
  expect(await operate()).toMatchObject({ ok: false, error: 'member-operate script not found' })
})

test("a tick runs on the engine that the member's chat shows, and its exit tells what came of it", async () => {
  const { operate, desks, root, ticks, events } = withTick({
    payload: { status: 'budget_hold', reason: 'budget_exceeded' },
  })
  await desks.postMemberNote(root, 'scout', 'Hello', 'note')
  const desk = { ...(await desks.read()), backend: 'devin', devinModel: 'swe-2' }
  writeFileSync(desks.chatFile(), JSON.stringify(desk))
  await operate()
  expect(ticks()[0]).toContain('--agent devin --model swe-2')
  expect(events.at(-1)?.outcome?.text).toBe(
    'Nothing changed this run, because its daily spend limit allows no run now.',
  )
})

test.each<[ScriptedTick, object]>([
  [{}, { error: 'invalid member-operate output' }],
  [
    { code: 1, payload: { reason: 'no goal', receipt_path: 'r' } },
    { error: 'no goal', status: 'failed', receiptPath: 'r' },
  ],
  [
    { code: 2, stderr: [progressLine('Reading'), 'out of memory'] },
    { error: 'out of memory', receiptPath: null },
  ],
  [{ code: 3 }, { error: 'member operate exited 3' }],
])('a tick that fails: %j', async (tick, answer) => {
  expect(await withTick(tick).operate()).toMatchObject({ ok: false, ...answer })
})

test.each(['the person', 'the wall'])('%s ends a tick', async by => {
  const { operate, tarquen, root, events, isAtWork, hasMemberRun } = withTick({
    stderr: ['No such branch', progressLine('x')],
    until: 'never',
  })
  const timers = vi.spyOn(globalThis, 'setTimeout')
  onTestFinished(() => timers.mockRestore())
  const running = operate({ maxWallSeconds: 600 })
  await isAtWork()
  if (by === 'the wall') timers.mock.calls.find(([, delay]) => delay === 610_000)![0]()
  else expect(await tarquen.stopMemberOperate(root, 'scout')).toEqual({ ok: true, runId: events[0]?.runId })
  expect(await running).toMatchObject({ error: 'Stopped before finishing.', status: 'timed_out' })
  expect(events.at(-1)?.line).toBe('scout tick stopped (SIGTERM).')
  expect(hasMemberRun(root, 'scout')).toBe(false)
})

test('the person’s review of an experiment is recorded by the tool', async () => {
  const { tarquen, root, write, tool } = loopsAtWork()
  write({ 'nuvro/team/scout/goals.json': '{"goals":[{"experiments":[{"id":"EXP-1","title":"Mulch"}]}]}' })
  const accept = (experimentId: string, value: number) =>
    tarquen.acceptMemberReview(root, 'scout', { experimentId, value })
  expect(await accept(' EXP-1 ', 9)).toMatchObject({ ok: true, value: 5, experiment: { title: 'Mulch' } })
  expect(await accept('EXP-1', 0)).toMatchObject({ value: 4 })
  expect(await accept('exp_1', 1)).toEqual({ ok: false, error: 'invalid experiment id' })
  await tarquen.discardMemberReview(root, 'scout', { experimentId: 'EXP-1', proof: ' Too wet ' })
  expect(tool.calls().at(-1)?.args).toEqual([
    'member',
    'review',
    'scout',
    'EXP-1',
    '--discard',
    '--proof',
    'Too wet',
    '--json',
  ])
})
