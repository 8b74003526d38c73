import { existsSync, mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { PassThrough } from 'node:stream'
import { describe, expect, test, vi } from 'vitest'
import { eventually, loopsAtWork, progressLine } from '../../../test/support/loopsAtWork'
import { memberLoopArguments, memberLoopOptions } from '../../lib/members/loops/loopOptions'
import { createTickWatches } from '../../lib/members/loops/tickWatches'

const STATE = '.nuvro/state/member-loops.json'
const STOP = '.nuvro/state/member-loops/scout.stop.json'

function withScout() {
  const at = loopsAtWork()
  const { tarquen, root, confirmed } = at
  return {
    ...at,
    wake: (opts = {}) => tarquen.runMemberLoop(root, 'scout', { ...opts, ...confirmed('member-loop-run') }),
    turn: (on: boolean, more = {}) =>
      tarquen.setMemberLoopAlwaysOn({
        projectPath: root,
        slug: 'scout',
        on,
        ...confirmed('member-loop-run'),
        ...more,
      }),
    rows: () => JSON.parse(at.read(STATE)).members,
    isStopped: () => existsSync(join(root, STOP)),
    hasExited: () => eventually(() => at.events.at(-1)?.type === 'exit'),
  }
}

describe('waking', () => {
  test('lifts the stop, runs the tool’s loop and tells the window', async () => {
    const { wake, write, tool, events, hasExited, isStopped, watch, root } = withScout()
    write({ [STOP]: '{}' })
    const { runId } = await wake()
    await hasExited()
    expect(tool.calls()[0]?.args.join(' ')).toBe(
      'member alive scout --minutes 15 --interval 0 --json --execute --confirm-autonomy-policy --operate-max-wall 900 --agent codex',
    )
    expect(events[0]).toEqual({
      slug: 'scout',
      projectPath: root,
      runId,
      type: 'started',
      line: 'Started scout.',
    })
    expect(events.some(({ type, line }) => type === 'stdout' && line?.includes('completed'))).toBe(true)
    expect(events.at(-1)).toMatchObject({ code: 0, line: 'scout loop exited with code 0.' })
    expect(isStopped()).toBe(false)
    expect(watch.mock.calls).toEqual([[{ root, slug: 'scout', initialMtimeMs: 0 }]])
  })

  test.each([
    [{ cadence: '10 m', alive: false }, /^member loop ada --minutes 15 --interval 600 --json$/],
    [{ interval: 5, maxWall: 3601 }, /--minutes 61 --interval 5 .* 60$/],
    [{ intervalSeconds: 9999, minutes: 0 }, /--minutes 1 --interval 3600 .* 1800$/],
    [{ intervalSeconds: 'soon', execute: false }, /--interval 60 --json --execute/],
  ])('with %j', (opts, words) => {
    expect(memberLoopArguments('ada', memberLoopOptions(opts)).join(' ')).toMatch(words)
  })

  test('is refused to a stranger, without the person’s word, in a folder that isn’t trusted, and during a removal', async () => {
    const { tarquen, root, wake, isTrustedSender, isLocked, folderTrust, turn, tool } = withScout()
    const refusal = async (path: string, slug: string) => (await tarquen.runMemberLoop(path, slug)).error
    expect(await refusal('/elsewhere', 'scout')).toBe('invalid project')
    expect(await refusal(root, '../scout')).toBe('member slug required')
    expect(await refusal(root, 'eve')).toBe('member not found')
    expect(await refusal(root, 'scout')).toBe('confirm autonomy policy required')
    expect(await turn(true, { confirmAutonomyPolicy: null })).toMatchObject({
      code: 'confirm_autonomy_policy_required',
    })
    folderTrust.mayStartTeam.mockResolvedValueOnce(false)
    expect((await wake()).error).toContain('trust')
    isLocked.mockReturnValue(true)
    for (const { error } of [await wake(), await turn(true)]) expect(error).toBe('Teammate is being removed')
    isTrustedSender.mockReturnValue(false)
    expect(await wake()).toEqual({ ok: false, error: 'untrusted sender' })
    expect(await tarquen.stopMemberLoop(root, 'scout')).toEqual({ ok: false, error: 'untrusted sender' })
    expect(tool.calls()).toEqual([])
  })

  test('twice at once starts one loop, which its id is enough to stop for good', async () => {
    const { wake, tool, tarquen, root, events, hasExited, isStopped, desks } = withScout()
    const card = async () => (await tarquen.getProjectMemberLoopStatus(root, 'scout')).loopStatus
    tool.fail({ 'member alive': 'hangs afterwards' })
    const both = await Promise.all([wake({ label: '15 min' }), wake({ label: '15 min' })])
    const { runId } = both.find(({ ok }) => ok)!
    expect(both.find(({ ok }) => !ok)).toMatchObject({
      error: 'member already awake',
      code: 'already_running',
      runId,
    })
    expect(events.filter(({ type }) => type === 'started')).toMatchObject([
      { line: 'Started scout for 15 min.' },
    ])
    expect(await card()).toMatchObject({ state: 'working', leaseStatus: 'running' })

    expect(await tarquen.stopMemberLoop('/gone', '')).toMatchObject({
      ok: false,
      code: 'not_found',
    })
    expect(await tarquen.stopMemberLoop('/gone', '', runId)).toEqual({ ok: true })
    await hasExited()
    expect(events.at(-1)?.line).toBe('scout loop exited by SIGTERM.')
    // The desk shows the end, so every window does.
    const stopped = { pending: false, text: 'Stopped before finishing.', meta: { memberRun: { runId } } }
    await eventually(async () => (await desks.read()).messages[0]?.pending === false)
    expect((await desks.read()).messages).toMatchObject([stopped])
    expect(isStopped()).toBe(true)
    expect(await card()).toMatchObject({ running: false, leaseStatus: 'stopped' })
  })

  test('progress is never a raw line, a long line is cut, and a window that fails is logged', async () => {
    const { streamMemberLoopLines, sendMemberLoopEvent, page, events, logTelemetry } = withScout()
    const child = { stdout: new PassThrough(), stderr: new PassThrough() }
    const run = { slug: 'scout', projectPath: '/p', runId: 'r' }
    const broken = progressLine('x').slice(0, -1)
    const fail = () => {
      throw new Error('gone')
    }
    streamMemberLoopLines(child, 'stdout', page, run, { onProgress: fail, onLine: fail })
    child.stdout.end([progressLine('Reading'), '  ', broken, 'x'.repeat(7000)].join('\r\n'))
    await eventually(() => events.length === 3)
    expect(events.map(({ progress, line }) => progress?.text ?? line)).toEqual([
      'Reading',
      broken,
      `${'x'.repeat(6000)}...`,
    ])

    expect(sendMemberLoopEvent({ ...page, send: fail }, { ...run, type: 'exit' })).toBe(false)
    expect(logTelemetry).toHaveBeenCalledWith(
      'renderer_send_failed',
      expect.objectContaining({ reason: 'gone' }),
    )
  })
})

describe('the keep-working switch', () => {
  test('starts afresh only from off, and goes off with everything that it started', async () => {
    const { turn, write, rows, alwaysOn, root, page, isStopped, updateMemberRow } = withScout()
    const paused = { keepWorking: { failStreak: 3 }, lastError: 'no engine' }
    write({ [STOP]: '{}', [STATE]: JSON.stringify({ members: { scout: { ...paused, dailyCapUsd: 2 } } }) })
    alwaysOn.syncMemberAlwaysOnAgent.mockRejectedValueOnce(new Error('no agent'))
    expect(await turn(true, { intervalMinutes: 5000 })).toMatchObject({
      ok: true,
      agent: { error: 'no agent' },
    })
    const { enabledAt } = rows().scout
    expect(rows().scout).toMatchObject({
      on: true,
      keepWorking: null,
      lastError: null,
      dailyCapUsd: 2,
      continuousChoice: { ok: true },
    })
    expect(alwaysOn.armMemberAlwaysOnLoop).toHaveBeenCalledWith(root, 'scout', page, 1440)
    expect(isStopped()).toBe(false)

    await updateMemberRow(root, 'scout', row => ({ ...row, ...paused }))
    await turn(true, { dailyCapUsd: '$3' })
    expect(rows().scout).toMatchObject({
      enabledAt,
      keepWorking: paused.keepWorking,
      dailyCapUsd: 3,
      intervalMinutes: 1440,
    })

    await updateMemberRow(root, 'scout', row => ({ ...row, ...paused }))
    expect(await turn(false)).toMatchObject({ ok: true })
    expect(rows().scout).toMatchObject({ on: false, continuousChoice: null, lastError: 'no engine' })
    expect(alwaysOn.disarmMemberAlwaysOnLoop).toHaveBeenCalledWith(root, 'scout')
    expect(alwaysOn.syncMemberAlwaysOnAgent).toHaveBeenLastCalledWith(root, 'scout', { on: false })
    expect(isStopped()).toBe(true)
  })

  test('stays off with an amount that can’t be read, or an engine that can’t keep working', async () => {
    const { turn, desks, root, alwaysOn } = withScout()
    expect(await turn(true, { dailyCapUsd: 'five' })).toEqual({
      ok: false,
      error: 'Enter an amount, like 5.00.',
    })
    await desks.tarquen.setMemberBrain(root, 'scout', 'muse')
    expect(await turn(true)).toMatchObject({ ok: false, code: 'unsupported_engine' })
    expect(existsSync(join(root, STATE))).toBe(false)
    expect(alwaysOn.armMemberAlwaysOnLoop).not.toHaveBeenCalled()
  })

  test('a stop turns it off, and the desk says who ended the run', async () => {
    const { turn, tarquen, root, desks, rows, tool } = withScout()
    await turn(true)
    await desks.memberRunChat.runStarted({ root, slug: 'scout', runId: 'r1' })
    expect(await tarquen.stopMemberLoop(root, 'scout')).toEqual({ ok: true })
    await desks.memberRunChat.runClosed('r1', { signal: 'SIGTERM' })
    expect(rows().scout.on).toBe(false)

    tool.fail({ 'member loop': 'refuses' })
    expect(await turn(false)).toMatchObject({ ok: false, error: expect.stringContaining('locked') })
    expect(await desks.texts()).toEqual([
      'Stopped. You turned off work continuously.',
      'Stopped working continuously.',
    ])
  })

  test('the work stops also when the switch can’t be stored, and that is told', async () => {
    const { tarquen, root, isStopped } = withScout()
    mkdirSync(join(root, STATE), { recursive: true })
    expect(await tarquen.stopMemberLoop(root, 'scout')).toMatchObject({
      ok: false,
      error: expect.stringContaining('EISDIR'),
    })
    expect(isStopped()).toBe(true)
  })
})

test('spend limits that are set together all reach the file, and a broken file is kept aside', async () => {
  const { tarquen, root, rows, write, read } = withScout()
  const limit = (slug: string, dailyCapUsd: string | number) =>
    tarquen.setMemberSpendLimit({ projectPath: root, slug, dailyCapUsd })
  write({ [STATE]: '{"members": {"eve": {"dailyCapUsd": 1' })
  expect(
    await Promise.all([limit('scout', '$7.50'), limit('bob', 0), limit('ada', ' '), limit('bob', -1)]),
  ).toEqual([
    { ok: true, dailyCapUsd: 7.5 },
    { ok: true, dailyCapUsd: 0 },
    { ok: true, dailyCapUsd: null },
    { ok: false, error: 'Enter an amount, like 5.00.' },
  ])
  expect(rows()).toEqual({ scout: { dailyCapUsd: 7.5 }, bob: { dailyCapUsd: 0 }, ada: {} })
  const kept = readdirSync(join(root, '.nuvro/state')).filter(name => name.includes('unreadable'))
  expect(kept.map(name => read(`.nuvro/state/${name}`))).toEqual([expect.stringContaining('eve')])
})

test('each member is watched once, from its present result on; a new one within a minute', async () => {
  const { root, write, watch } = withScout()
  const now = vi.fn(() => 0)
  const watches = createTickWatches({ tickWatcher: { watch }, now })
  async function watchedAt(time: number) {
    now.mockReturnValue(time)
    await watches.ensureMemberTickWatchesForProject(root)
    return watch.mock.calls.map(([{ slug, initialMtimeMs }]) => `${slug} ${initialMtimeMs > 0}`)
  }
  write({ '.nuvro/state/member-loops/bob.latest.json': '{}' })
  await watchedAt(0)
  write({ 'nuvro/team/ada/MEMBER.md': '' })
  expect(await watchedAt(59_000)).toEqual(['bob true', 'scout false'])
  expect(await watchedAt(60_000)).toEqual(['bob true', 'scout false', 'ada false'])
})
