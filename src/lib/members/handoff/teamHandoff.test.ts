import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { DESK } from '../../../../test/support/desksAtWork'
import {
  eventually,
  loopsAtWork,
  progressLine,
  type ScriptedTick,
} from '../../../../test/support/loopsAtWork'
import type { ToolCaller } from '../../security/engineQuestions'
import { handoffPath, readRecord } from './handoffRecord'
import { createLostHandoffs } from './lostHandoffs'
import { handoffModelFallback } from './modelFallback'
import { createTeamHandoff } from './teamHandoff'

const WORKED = { ok: true, status: 'worked', useful_change: true, agent: { output: ' The beds are dry. ' } }
const STARTED = 'The result will be posted in this chat when it is done.'

/** An engine's call from this chat, which the person allows unless told otherwise. */
const calling = (threadId: string, more: Partial<ToolCaller> = {}): ToolCaller => ({
  threadId,
  folder: '/elsewhere',
  engine: 'codex',
  askPerson: async () => {},
  ...more,
})

/** A tick that waits outlives the proof of its start; any other ends within it, however slow the machine is. */
function withTick(tick: ScriptedTick, engine = { agent: 'claude', model: 'claude-fable-5' }) {
  const at = loopsAtWork()
  const { desks, root } = at
  at.scriptTick(tick)
  const handoff = createTeamHandoff({
    listProjects: at.listProjects,
    chooseEngine: async () => ({ ok: true, engine: engine.agent, ...engine }),
    findQv: async () => '/bin/qv',
    memberRuns: at.runs.memberRuns,
    startTick: at.startTick,
    isLocked: () => false,
    postResult: ({ root, from }, text) => desks.postMemberNote(root, from, text, 'member_handoff_result'),
    startProofMs: tick.until ? 1 : 60_000,
  })
  const call = (name: string, args: object, threadId = DESK) => handoff.call(name, args, calling(threadId))
  return {
    ...at,
    call,
    hand: (more = {}, threadId = DESK) =>
      call('team_handoff', { to: 'bob', ask: ' Check the beds ', ...more }, threadId),
    record: (id: unknown) => readRecord(root, String(id)),
    posts: () => eventually(desks.texts),
  }
}

test('the receiver works in its own desk, and the asker hears of the result once', async () => {
  const at = withTick(
    { stderr: [progressLine('Digging')], until: 'go', payload: WORKED },
    { agent: 'nuvro', model: 'pro' },
  )
  const { hand, call, root, desks } = at
  const both = await Promise.all([hand(), hand()])
  const { id, ...started } = both.find(({ ok }) => ok)!
  expect(started).toEqual({
    ok: true,
    to: 'bob',
    status: 'running',
    engine: 'nuvro pro',
    text: `bob started on it. ${STARTED}`,
  })
  expect(both.find(({ ok }) => !ok)?.error).toBe(
    'bob is already working on something. Try again when that run ends.',
  )
  expect(await call('team_handoff_status', { id })).toMatchObject({
    status: 'running',
    from: 'scout',
    finished_at: null,
  })

  at.write({ go: '' })
  const text = 'Done. Finished a piece of work.'
  expect(await at.posts()).toEqual([`bob finished your handoff. ${text}\n\nThe beds are dry.`])
  expect(await call('team_handoff_status', { id })).toMatchObject({
    status: 'done',
    text,
    answer: 'The beds are dry.',
  })
  expect((await desks.read('desk_p1_team_bob')).messages).toMatchObject([
    { text, meta: { memberWorkCard: { goal: "scout's handoff: Check the beds" } } },
  ])
  expect(at.ticks()).toEqual([
    `bob --json --execute --confirm-autonomy-policy --max-wall 1800 --handoff-file ${handoffPath(root, String(id))} --agent nuvro --model pro --qv-bin /bin/qv`,
  ])
  expect(await hand({ ask: 'x'.repeat(4000) })).toMatchObject({ ok: true })
  await eventually(async () => (await desks.texts())?.length === 2)
})

test('only the person lets a teammate start, and the chat that asked hears of the result', async () => {
  const { teamHandoff, root, ticks, postInChat, scriptTick } = loopsAtWork()
  scriptTick({ payload: WORKED })
  const askPerson = vi.fn<ToolCaller['askPerson']>().mockRejectedValueOnce(new Error('The person said no.'))
  const chat = calling('t1', { folder: root, askPerson })
  // The chat counts, not what the engine says of itself.
  const hand = () =>
    teamHandoff.call(
      'team_handoff',
      { to: 'bob', ask: 'Dig', from: 'scout', project_path: '/elsewhere' },
      chat,
    )
  expect(await hand()).toEqual({ ok: false, error: 'The person said no.' })
  expect(existsSync(join(root, '.nuvro'))).toBe(false)

  const { id } = await hand()
  expect(askPerson).toHaveBeenLastCalledWith({
    question: 'Let Bob start on this by itself?',
    places: [root],
    words: 'Dig',
  })
  expect(ticks()).toHaveLength(1)
  expect(await teamHandoff.call('team_handoff_status', { id }, chat)).toMatchObject({ from: 'nuvro' })
  await eventually(() => postInChat.mock.calls.length > 0)
  expect(postInChat.mock.calls).toMatchObject([
    [{ threadId: 't1', text: expect.stringContaining('bob finished') }],
  ])
})

test('a teammate whom the person has let work by itself asks nobody', async () => {
  const { teamHandoff, write, desks } = withTick({ until: 'go', payload: WORKED })
  const askPerson = vi.fn<ToolCaller['askPerson']>(async () => {})
  const hand = (from: string, to: string) =>
    teamHandoff.call('team_handoff', { to, ask: 'Dig' }, calling(`desk_p1_team_${from}`, { askPerson }))
  expect(await hand('scout', 'bob')).toMatchObject({ ok: true })
  expect(await hand('bob', 'scout')).toMatchObject({ ok: true })
  expect(askPerson).toHaveBeenCalledOnce()
  write({ go: '' })
  await eventually(desks.texts)
})

test('a request that can’t be met is refused, and leaves no record', async () => {
  const { hand, call, root, teamHandoff, isLocked } = withTick({})
  const refusals: [Promise<{ error?: string }>, string][] = [
    [hand({}, 'chat'), 'Could not tell which project'],
    [hand({ project_path: '/elsewhere' }, 'chat'), 'That folder is not one of'],
    [hand({ to: '../bob' }), 'Name the teammate'],
    [hand({ to: 'eve' }), 'There is no teammate called eve'],
    [hand({}, 'desk_p1_team_bob'), 'That is you.'],
    [hand({ ask: ' ' }), 'Say what they should do.'],
    [hand({ ask: 'x'.repeat(4001) }), 'The ask is too long.'],
    [call('team_handoff_status', { id: '../../../tick' }), 'No handoff with that id'],
    [call('team_hug', {}), 'Unknown team tool team_hug.'],
  ]
  for (const [answer, words] of refusals) expect((await answer).error).toContain(words)
  isLocked.mockReturnValue(true)
  expect((await teamHandoff.call('team_handoff', { to: 'bob', ask: 'x' }, calling(DESK))).error).toContain(
    'already working',
  )
  expect(existsSync(join(root, '.nuvro'))).toBe(false)
})

test('a teammate who was put to sleep stays asleep, and the asker hears how to wake them', async () => {
  const { hand, write, ticks } = withTick({ payload: WORKED })
  write({ '.nuvro/state/member-loops/bob.stop.json': '{}' })
  expect(await hand()).toEqual({
    ok: false,
    error: 'Bob was put to sleep. Press Run once or Keep working to wake them.',
  })
  expect(ticks).toThrow('ENOENT')
})

test.each<[ScriptedTick, string]>([
  [
    { code: 1, stderr: ["Error: Cannot find module '/app/x.js'", '    at load'] },
    'bob could not start: part of Nuvro is missing. Update Nuvro to the latest version.',
  ],
  [
    { payload: { ok: true, status: 'skipped', reason: 'member_already_running' } },
    'bob could not start. Nothing changed this run, because it is already working on something.',
  ],
  [
    {
      code: 1,
      payload: {
        ...{ ok: false, status: 'failed', needs_user: true, agent: { engine: 'codex', output: '{}' } },
        ...{ reason: 'model_unavailable', rejected_model: { model: 'gpt-9' } },
      },
    },
    "bob could not start. Codex cannot use gpt-9 with this account. Choose another model in bob's chat.",
  ],
])('a run that ends at once without working is told in the answer only: %j', async (tick, error) => {
  const { hand, record, desks } = withTick(tick)
  const answer = await hand()
  expect(answer).toMatchObject({ ok: false, status: 'failed', error })
  expect(await record(answer.id)).toMatchObject({ status: 'failed' })
  expect(await desks.texts()).toBeUndefined()
})

test.each<[object, number, string]>([
  [{ ok: false, status: 'failed', reason: 'no_soil' }, 1, 'could not finish your handoff. Failed: no soil.'],
  [
    { ok: true, status: 'budget_hold', reason: 'budget_exceeded' },
    0,
    'could not finish your handoff. Nothing changed this run, because its daily',
  ],
  [
    { ok: true, status: 'stopped', reason: 'operator_stopped', member: 'bob' },
    0,
    'could not finish your handoff. Bob was put to sleep. Press Run once or',
  ],
  [
    { ok: false, status: 'waiting', needs_user: true, ask: 'Which bed?', agent: { output: 'I looked.' } },
    1,
    'bob finished your handoff. Waiting on you',
  ],
  [
    { ok: false, status: 'waiting', needs_user: true, ask: 'Which goal?' },
    1,
    'bob could not finish your handoff. Waiting on you',
  ],
])('a run that ends later with %j', async (payload, code, words) => {
  const { hand, write, posts } = withTick({ until: 'go', payload, code })
  expect(await hand()).toMatchObject({ ok: true })
  write({ go: '' })
  expect(await posts()).toEqual([expect.stringContaining(words)])
})

test('a model at its limit hands over to another, and both answers say so', async () => {
  const limited = { code: 1, stderr: ['You have hit your Fable limit'] }
  const { hand, record, posts } = withTick({
    ...limited,
    onModel: { 'claude-opus-5-5': { payload: WORKED } },
  })
  const answer = await hand()
  expect(answer).toMatchObject({
    status: 'done',
    engine: 'claude claude-opus-5-5',
    text: `bob started on it on Claude Opus, because Claude Fable hit its limit. ${STARTED}`,
  })
  expect(await posts()).toEqual([
    expect.stringContaining('Claude Fable hit its limit, so this ran on Claude Opus. Done.'),
  ])
  expect(await record(answer.id)).toMatchObject({
    fell_back_from: 'claude-fable-5',
    model: 'claude-opus-5-5',
    exit_code: 0,
  })
})

test.each([
  ['claude', 'claude-fable-5', 'usage limit reached', true],
  ['claude', 'claude-fable-5', 'not logged in', false],
  ['claude', null, 'quota for Fable is used up', true],
  ['claude', null, 'usage limit reached', false],
  ['claude', 'claude-opus-5-5', 'hit your Fable limit', false],
  ['codex', null, 'hit your Fable limit', false],
])('%s on %s, failing with "%s", falls back: %s', (agent, model, failure, fallsBack) => {
  expect(handoffModelFallback({ agent, model }, failure) !== null).toBe(fallsBack)
})

test('without the script the handoff fails, and the receiver is free again', async () => {
  const { hand, call, scripts, posts } = withTick({ payload: WORKED })
  scripts.scriptPath.mockReturnValueOnce('/nowhere')
  const { id, error } = await hand()
  expect(error).toBe('The teammate runner is missing from this install. Update Nuvro to the latest version.')
  expect(await call('team_handoff_status', { id })).toMatchObject({ status: 'failed', text: '' })
  expect(await hand()).toMatchObject({ ok: true, status: 'done' })
  await posts()
})

test('a handoff that went with the application is told to its asker at the next start, once', async () => {
  const { root, desks, write } = loopsAtWork()
  const earlier = Date.now() - 60_000
  const lost = (kind: string, fields: object) => {
    const id = `ho_${earlier.toString(36)}_${kind}`
    write({ [`.nuvro/state/member-handoffs/${id}.json`]: JSON.stringify({ id, to: 'bob', ...fields }) })
  }
  lost('running', { status: 'running', asked_in: DESK, pid: 2 ** 22 + 1 })
  lost('told', { status: 'done', text: 'Done.' })
  const postResult = vi.fn(({ from }: { from: string }, text: string) =>
    desks.postMemberNote(root, from, text, 'member_handoff_result'),
  )
  for (let start = 0; start < 2; start++)
    await createLostHandoffs({ postResult, startedAt: Date.now() })(root)
  expect(await desks.texts()).toEqual([
    'bob could not finish your handoff. Stopped when the app closed. What was done until then is kept.',
  ])
})

test('a stop of the receiver reaches its run', async () => {
  const { teamHandoff, hasMemberRun, stopMemberLoopProcess, root, posts } = withTick({ until: 'never' })
  await teamHandoff.call('team_handoff', { to: 'bob', ask: 'Dig' }, calling(DESK))
  expect(hasMemberRun(root, 'bob')).toBe(true)
  expect(await stopMemberLoopProcess(root, 'bob')).toEqual({ ok: true })
  expect(await posts()).toEqual([
    expect.stringContaining('could not finish your handoff. Stopped before finishing.'),
  ])
  expect(hasMemberRun(root, 'bob')).toBe(false)
})
