import { appendFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { appendJsonLines } from '../../base/files/jsonLinesFile'
import { appendDecision } from './decisions'
import { classifyFailureReason, REASONS } from './failureReasons'
import { lastWeekOfRuns } from './lastWeek'
import { decisionsPath, runsPath } from './measurementFiles'
import { buildRunRecord, recordRun } from './runRecords'
import { readTeamReport, teamReportText } from './teamReport'

const tick = (status: string, more = {}) => ({
  mode: 'execute',
  member: 'ada',
  status,
  brain: { agent: 'codex', model: 'm' },
  ...more,
})
const on = (time: string) => ({ now: new Date(`2026-06-${time}Z`), cardId: null })

test.each([
  [{ timedOut: true, text: 'rate limit' }, 'timeout'],
  [{ text: 'You exceeded the rate limit' }, 'rate_limit'],
  [{ text: 'request timed_out' }, 'timeout'],
  [{ engine: 'devin', text: 'Connection error, bye' }, 'connection'],
  [{ text: 'Please run /login' }, 'not_logged_in'],
  [{ text: 'The model x does not exist' }, 'model_rejected'],
  [{ text: 'Unknown model x is used. This will use fallback model metadata.\nEACCES' }, 'permission'],
  [{ text: '3 failed' }, 'tests_failed'],
  [{ reason: 'resolved_wake_failed' }, 'wake_failed'],
  [{ text: 'wake_failed' }, 'other'],
  [{ reason: 'worktree_isolation_failed: no_base_ref' }, 'setup'],
])('%j is %s', (failure, kind) => expect(classifyFailureReason(failure).reason_class).toBe(kind))

test.each([
  [tick('failed', { mode: 'dry_run' }), null],
  [tick('live_proof', { live_proof: true, agent: {} }), null],
  [tick('stopped', { agent: {} }), null],
  [tick('failed', { useful_change: true }), { engine: null, model: null, useful: false }],
  [
    tick('failed', { agent: { output: 'added a timeout', stderr: '/home/ann' } }),
    { engine: 'codex', reason: REASONS.other },
  ],
  [
    tick('operated', {
      useful_change: true,
      active_goal: { id: 7 },
      agent: {
        cost_usd: 0,
        usage: { total_tokens: 9 },
        started_at: '2026-01-01T00:00:00Z',
        finished_at: '2026-01-01T00:00:01.260Z',
      },
    }),
    { outcome: 'landed', reason: null, seconds: 1.3, tokens: 9, dollars: null, card_id: '7', useful: true },
  ],
])('a receipt becomes a run record (%#)', (payload, expected) => {
  expect(buildRunRecord(payload, { cardId: null })).toEqual(expected && expect.objectContaining(expected))
})

test('a streak of holds leaves one line, and the runs of the last weeks are summed up', async () => {
  const root = temporaryFolder()
  await recordRun(root, tick('operated', { agent: {} }), on('07T23:30:00'))
  const [held, ran] = [tick('needs_user'), tick('timed_out', { agent: { cost_usd: 1.5 } })]
  for (const payload of [held, held, ran, ran, held, tick('failed', { agent: { engine: 'unknown' } })])
    await recordRun(root, payload, on('08T00:00:00'))
  appendFileSync(runsPath(root), '{"torn')
  expect(await readTeamReport(root, { ...on('14T12:00:00'), weeks: 1 })).toMatchObject({
    skipped: 1,
    runs: {
      total: 5,
      engines: [
        { engine: 'codex', stalled: 2 },
        { engine: 'no engine started', needs_user: 2 },
        { engine: 'engine not known' },
      ],
      top_reasons: [{ reason: REASONS.timeout, count: 2 }, { count: 1 }],
      dollars_total: 3,
      first_at: '2026-06-07',
    },
  })
  expect(await recordRun(runsPath(root), ran)).toBeNull()
})

test('a card is accepted once, and never as clean after it was sent back', async () => {
  const root = temporaryFolder()
  const decide = (input: object) =>
    appendDecision(
      root,
      { card_id: 'c1', member: 'ada', minutes_to_decide: '1', checked_by: 'codex', ...input },
      on('09T10:00:00'),
    )
  await expect(decide({ action: 'approve' })).rejects.toThrow('Say whether the work needed rework')
  await expect(decide({ action: 'drop', minutes_to_decide: '' })).rejects.toThrow('Minutes to decide')
  expect(await decide({ action: ' Revise ' })).toMatchObject({ action: 'revise', rework: true })
  await expect(decide({ action: 'approve', rework: false })).rejects.toThrow('sent back earlier')
  const approval = await decide({ action: 'approve', rework: 'Y' })
  await expect(decide({ action: 'approve', rework: true })).rejects.toThrow('already approved')
  await decide({ action: 'approve', rework: 'no', card_id: 'c2' })

  appendFileSync(decisionsPath(root), `${JSON.stringify(approval)}\n`)
  const report = await readTeamReport(root, { ...on('15T00:00:00'), weeks: 2 })
  expect(report.decisions).toMatchObject({
    repeated_approvals: 1,
    weeks: [{ decisions: 3 }, { no_rework_share: null }],
  })
  expect(teamReportText(report)).toContain(
    'week of Jun 8: 2 accepted (50% without rework), 1 sent back, 0 dropped; median time 1 minute\n',
  )
})

test("a member's last week counts what can be read, and says whether every run told its cost", async () => {
  const root = temporaryFolder()
  const run = (member: string, more = {}) => ({
    at: new Date(),
    member,
    useful: false,
    engine: 'claude',
    ...more,
  })
  await appendJsonLines(runsPath(root), [
    run('ada', { useful: true, dollars: 9, at: new Date(0) }),
    run('ada', { useful: true, dollars: 0.5 }),
    run('ada', { dollars: 1 }),
    // No engine was started.
    run('ada', { engine: null }),
    run('ada', { useful: 'true' }),
    run('bo', { engine: 'codex' }),
  ])
  appendFileSync(runsPath(root), '{"member":"ad')
  expect(await lastWeekOfRuns(root)).toEqual({
    ada: { total: 3, useful: 1, usd: 1.5, isAllPriced: true },
    bo: { total: 1, useful: 0, usd: 0, isAllPriced: false },
  })
})
