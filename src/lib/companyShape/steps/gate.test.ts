import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { liveBatch, stepsAtWork } from '../../../../test/support/batchSteps'
import { approvalHandoffStep } from './approvalHandoff'
import { gateRefreshStep } from './gateRefresh'
import { stabilityStep } from './stability'
import { waitStableStep } from './waitStable'

const SHA = 'a'.repeat(40)

test('stability compares master with the five newest preflights that name themselves', async () => {
  const { run, receipt, masterSha, moveMaster, write } = liveBatch()
  for (const backendMasterSha of ['too-old', SHA, SHA, SHA, masterSha(), null])
    receipt('preflight', { backendMasterSha })
  receipt('preflight', { backendMasterSha: SHA, receiptPath: 'elsewhere.json' })
  write('nuvro/runs/feedback-batch-preflight-torn.json', '{')
  expect(await run(stabilityStep)).toMatchObject({
    exitStatus: 0,
    receipt: {
      samples: [{ index: 1 }, { index: 2 }],
      distinctRecentPreflightMasterShas: [masterSha(), SHA],
      recentChurnWarning: true,
      skippedPreflightReceipts: [
        { reason: expect.stringMatching(/^preflight receipt file is unreadable: /) },
        { reason: 'preflight receiptPath must match the loaded preflight file' },
      ],
    },
  })
  moveMaster({ 'news.txt': 'News\n' })
  expect(await run(stabilityStep)).toMatchObject({
    exitStatus: 2,
    receipt: { blockers: ['latest live backend master does not match latest preflight receipt'] },
  })
})

test.each([[['b', 'a']], [['a', null]]])('the samples %j are not stable', async shas => {
  const { run, write } = stepsAtWork()
  const samples = shas.map(backendMasterSha => ({ backendMasterSha }))
  const fixture = write('samples.json', { samples, recentPreflights: [{ backendMasterSha: 'a' }] })
  expect(await run(stabilityStep, ['--fixture', fixture])).toMatchObject({
    exitStatus: 2,
    receipt: { blockers: ['backend master changed or could not be sampled consistently'] },
  })
})

const UNKNOWN = { preflightClean: false, blockers: ['PR #67 mergeable is UNKNOWN'] }

test.each([
  [180, {}, 0, 'ready-for-human-decision', /^approve .*\|hold with no external action\|stop the batch$/],
  [
    0,
    UNKNOWN,
    0,
    'ready-for-human-decision',
    /^approve .*\|hold until GitHub reports clean mergeability\|stop/,
  ],
  [181, {}, 2, 'refresh-before-asking-expiring-soon', /^refresh read-only [^|]*\|stop the batch$/],
  [300, {}, 2, 'hold-for-refresh', /^hold and refresh [^|]*\|stop the batch$/],
  [0, { batchState: 'all-prs-merged' }, 2, 'hold-for-refresh', /^collect deploy.*\|keep feedback .*\|stop/],
])('the handoff on a preflight %i s old with %j', async (age, fields, exitStatus, state, options) => {
  const { run, receipt, ago, integratedOn } = stepsAtWork()
  integratedOn(SHA)
  receipt('preflight', { generatedAt: ago(age), backendMasterSha: SHA, preflightClean: true, ...fields })
  const handoff = await run(approvalHandoffStep, '--require-ready')
  expect(handoff).toMatchObject({ exitStatus, receipt: { state } })
  expect(handoff.receipt.decisionOptions.join('|')).toMatch(options)
  expect((await run(approvalHandoffStep)).exitStatus).toBe(0)
})

test('a dry gate runs its children and nobody writes; a child that breaks fails it, after the others have run', async () => {
  const { run, root, installScripts, giveStep } = stepsAtWork({ PATH: '/nowhere' })
  await installScripts()
  const dry = await run(gateRefreshStep, '--dry-run --require-ready')
  expect(dry).toMatchObject({
    exitStatus: 2,
    receipt: {
      status: 'hold-for-refresh',
      steps: [
        { ok: true, status: 2, state: null, preflightClean: false },
        { ok: true, status: 2, state: 'wait-for-stability' },
        { ok: true, status: 2, state: 'hold-for-refresh' },
      ],
    },
  })
  expect(dry.receipt.guardrails.slice(7)).toEqual([
    expect.stringContaining('notify feedback'),
    'read-only refresh only',
  ])
  expect(existsSync(join(root, 'nuvro/runs'))).toBe(false)

  giveStep('preflight', `console.log('x'.repeat(3000)); console.error('out of memory')`)
  expect(await run(gateRefreshStep, '--require-ready')).toMatchObject({
    exitStatus: 1,
    receipt: {
      status: 'failed-to-refresh',
      steps: [
        {
          ok: false,
          receiptFileBlockers: ['preflight receiptPath is required'],
          stdout: 'x'.repeat(2000),
          stderr: 'out of memory',
        },
        { ok: true, receiptFileVerified: true },
        { ok: true, receiptFileVerified: true },
      ],
    },
  })
})

test.each([
  [0, 0, 'ready-for-human-decision'],
  [1, 1, 'failed-to-refresh'],
])('a gate whose fixture has a preflight that exits %i', async (preflightStatus, exitStatus, status) => {
  const { run, write } = stepsAtWork()
  const fixture = write('gate.json', {
    preflight: { exitStatus: preflightStatus, packet: { receiptPath: 'p.json' } },
    stability: {},
    handoff: { approvalFreshness: { safeToAskHumanApproval: true } },
  })
  expect(await run(gateRefreshStep, ['--require-ready', '--fixture', fixture])).toMatchObject({
    exitStatus,
    receipt: { status, latest: { preflightReceipt: 'p.json' } },
  })
})

const [HOLD, ASKABLE] = [false, true].map(safeToAskHumanApproval => ({ latest: { safeToAskHumanApproval } }))

test.each([
  [[HOLD, HOLD], 2, 'hold-for-refresh', 3],
  [{ packets: [HOLD, ASKABLE] }, 0, 'ready-for-human-decision', 2],
  [{}, 1, 'failed-to-refresh', 1],
])('waiting through %j', async (packets, exitStatus, status, attemptsRun) => {
  const { run, write } = stepsAtWork()
  expect(
    await run(waitStableStep, ['--interval-ms', '0', '--fixture', write('gates.json', packets)]),
  ).toMatchObject({
    exitStatus,
    receipt: { status, attemptsRun },
  })
})

test('waiting does not believe a gate whose receipt is missing, even with --no-write', async () => {
  const { run, giveStep, installScripts } = stepsAtWork()
  await installScripts()
  giveStep('gate-refresh', `console.log('${JSON.stringify({ ...ASKABLE, receiptPath: 'gone.json' })}')`)
  expect(await run(waitStableStep, '--no-write')).toMatchObject({
    exitStatus: 1,
    receipt: {
      latest: {
        safeToAskHumanApproval: false,
        receiptFileBlockers: ['gate refresh receipt file is missing or unreadable'],
      },
    },
  })
})
