import { describe, expect, test } from 'vitest'
import { fakeCodexBin } from '../../../../test/fakes/codex/fakeCodex'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { resolveAlwaysOnCodex } from './alwaysOnCodex'
import { changedTaskIds, finishLearning } from './finishLearning'
import { planLearning } from './planLearning'
import { buildMemberSelfImprovement } from './selfImprovement'
import { readLearningHistory, rememberTrial, saveLearningHistory } from './trial'

describe('the plan for Codex', () => {
  const refused = (hoursAgo: number) => ({
    ...{ binary: fakeCodexBin, account: 'default', enabledAt: 'monday', rejected: ['codex-mini'] },
    rejectedAt: new Date(Date.now() - hoursAgo * 3_600_000).toISOString(),
  })

  test.each([
    ['an effort that the model lacks', {}, { available: true, effort: 'low' }],
    ['a model that the account lacks', { model: 'other' }, { available: false }],
    ['no catalog', { binary: '/no/codex', model: 'other' }, { available: true, effort: 'xhigh' }],
    ['a recent refusal', { previous: refused(5) }, { available: false, state: { rejected: ['codex-mini'] } }],
    [
      'an old refusal',
      { previous: refused(7) },
      { available: true, state: { rejected: [], rejectedAt: null } },
    ],
    ['switched on again', { previous: refused(1), enabledAt: 'tuesday' }, { available: true }],
  ])('%s', async (_, change, expected) => {
    const home = temporaryFolder()
    const request = { binary: fakeCodexBin, model: 'codex-mini', effort: 'xhigh', enabledAt: 'monday' }
    const places = { home, appPath: home, env: { PATH: process.env.PATH } }
    expect(await resolveAlwaysOnCodex(places, { ...request, ...change })).toMatchObject(expected)
  })
})

describe('trials', () => {
  const work = { member: 'ada', goalId: 'g1', target: 'Water the beds' }
  const run = { plan: planLearning(work)!, receipt: 'one.json', usefulChange: true }
  const task = { display_id: 'TRQ-1', title: 'Beds', claimed_by: 'ada', status: 'review' }
  const acceptedBy = (accepted_by: string) => ({
    ...task,
    status: 'done',
    review: { proof: 'Soil is damp', lesson: 'Water at dawn' },
    metadata: { approval_status: 'accepted', accepted_by, accepted_at: '2026-05-02' },
  })

  test('the review of changed work reaches the next trial, and is new only once', () => {
    const others = { display_id: 'TRQ-2', claimed_by: 'bo' }
    const changedTasks = changedTaskIds([{ ...task, status: 'open' }], [task, others], { member: 'ada' })
    const output = 'Done.\n  approach tried: a drip line'
    const first = finishLearning({ ...run, output, changedTasks, commit: 'abc' })
    expect(first).toMatchObject({ outcome: 'awaiting_verification', approach: 'a drip line' })
    expect(first.evidence).toContain('Inspect TRQ-1, abc.')
    expect(planLearning({ ...work, previous: first, tasks: [acceptedBy('Ada')] })?.review).toBeNull()

    const experiments = [{ id: 'exp-1', status: 'discarded', proof: 'Dry', reviewed_at: '2026-05-01' }]
    const later = { ...work, goals: { goals: [{ id: 'g1', experiments }] }, tasks: [acceptedBy('bo')] }
    expect(planLearning(later)?.review?.id).toBe('exp-1')
    const plan = planLearning({ ...later, history: [null, first] })!
    expect(plan.lines).toContain('Reviewed TRQ-1 (accepted): Water at dawn. Evidence: Soil is damp')
    expect(plan.lines).not.toContain(first.next_action)

    const trial = finishLearning({ plan, receipt: 'two.json', usefulChange: false })
    expect(trial).toMatchObject({ outcome: 'no_change', previous_receipt: 'one.json', task_ids: ['TRQ-1'] })
    const note = buildMemberSelfImprovement({ member: 'ada', mode: 'execute', status: 'operated', trial })
    expect(note.reflection.learned).toBe(
      'Review of TRQ-1 (accepted): Soil is damp No durable change was observed.',
    )
    expect(planLearning({ ...later, previous: trial })?.lines).toContain(trial.next_action)
  })

  const outcome = {
    targetId: 'leaks',
    before: [{ id: 'leaks', value: 5 }],
    after: [{ id: 'leaks', value: 2 }],
  }
  const moved = { kept: true, moved: true, outcome }

  test.each([
    [{ score: moved }, { outcome: 'measured_improvement', last_measured_gain: { before: 5, after: 2 } }],
    [
      { score: moved, timedOut: true },
      { outcome: 'timed_out', last_measured_gain: null },
    ],
    [{ score: { kept: true, status: 'pending', outcome } }, { outcome: 'awaiting_verification' }],
    [{ score: { reason: 'worse' } }, { outcome: 'rejected', evidence: expect.stringContaining('(worse)') }],
  ])('the score decides (%#)', (evidence, expected) => {
    expect(finishLearning({ ...run, ...evidence })).toMatchObject(expected)
  })

  test('the file keeps the newest trial of each of the last 16 scopes', async () => {
    const root = temporaryFolder()
    const trialOn = (bed: number) =>
      finishLearning({ ...run, plan: planLearning({ member: 'ada', target: `Bed ${bed}` })! })
    const trials = [...Array(20).keys(), 10].map(trialOn)
    await saveLearningHistory(
      root,
      'ada',
      trials.reduce(rememberTrial, await readLearningHistory(root, 'ada')),
    )
    const kept = [10, 19, 18, 17, 16, 15, 14, 13, 12, 11, 9, 8, 7, 6, 5, 4]
    expect(await readLearningHistory(root, 'ada')).toEqual(kept.map(trialOn))
    expect(planLearning({ member: 'ada' })).toBeNull()
  })
})

test.each([
  [
    { agent: { timed_out: true }, proofWarnings: ['missing'] },
    /^Learned: The last tick overran .* Next: Shrink/,
  ],
  [{ agent: { ok: true, output: 'Watered.' } }, /^Learned: Worker output: Watered\. Next: Start from/],
  [{ status: 'needs_user', wakeJson: { decision: 'ask', reason: 'dry' } }, /decision: ask: dry\. Next: Wait/],
  [{}, /^Learned: The goal and proof target are locked .* Next: Use the locked goal/],
])('the note on %j', (facts, proof) => {
  const note = buildMemberSelfImprovement({ member: 'ada', mode: 'dry_run', status: 'planned', ...facts })
  expect(note.self_improvement_proof).toMatch(proof)
})
