import { mkdirSync, readFileSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import SQLite from 'better-sqlite3'
import { expect, test } from 'vitest'
import { fakeNuvro, fakeNuvroBin } from '../../../../../test/fakes/nuvro/fakeNuvro'
import { stepsAtWork } from '../../../../../test/support/batchSteps'
import { temporaryFolder } from '../../../../../test/support/temporaryFolder'
import type { Fields } from '../../../base/json/fields'
import { quoteWhereNeeded } from '../../commands'
import { laneApprovalNoteText, laneApprovalText } from '../../handoffs/laneHandoffs'
import { laneExecutionPlanStep } from './laneExecutionPlan'
import { loadTaskFromDb, workspaceRefPrefix } from './taskStore'

const LANE = 'lane-a-scheduler'
const [TEXT, NOTE] = [laneApprovalText(LANE), laneApprovalNoteText(LANE)]
const HOLD = `Human hold: Hold controlled merge/deploy/live canary for ${LANE}.`
const LATEST = 'latest-human-approval'
const PACKET = {
  schema: 'nuvro.feedback_batch_lane_packet.v1',
  laneId: LANE,
  status: 'ready-for-human-decision',
  safeToAct: false,
  externalActionsAllowed: false,
}

function askableLane(packet: Fields = {}) {
  const [home, nuvro] = [temporaryFolder(), fakeNuvro()]
  symlinkSync(fakeNuvroBin, join(home, 'nuvro'))
  const steps = stepsAtWork({ ...nuvro.env, HOME: home, PATH: `${home}:${process.env.PATH}` })
  steps.lanePacket(LANE, 0, { ...PACKET, ...packet })
  const plan = (ref: string, text = TEXT, ...more: string[]) =>
    steps.run(laneExecutionPlanStep, [
      '--approval-text',
      text,
      '--approval-source',
      'human',
      '--approval-ref',
      ref,
      ...more,
    ])
  return { ...steps, nuvro, plan }
}

test('an approved plan names its own receipt in the commands that follow; a dry run asks for a real one', async () => {
  const { plan, notes, now } = askableLane()
  notes({ version: 4, actor: 'ann', content: ` ${NOTE}\n`, created_at: now - 600_000 })
  const { exitStatus, receipt } = await plan(LATEST)
  expect([exitStatus, JSON.parse(readFileSync(receipt.receiptPath, 'utf8'))]).toEqual([0, receipt])
  const own = quoteWhereNeeded(receipt.receiptPath)
  expect(receipt).toMatchObject({
    status: 'ready-for-approved-execution-plan',
    approvalRef: 'task:TRQ-309:v4',
    approvalRefInput: LATEST,
    approvalReference: { actor: 'ann', ageMs: 600_000 },
    blockers: [],
    receiptSkeleton: { approval: { lanePacketReceipt: receipt.lanePacket.receiptPath }, merge: [{ pr: 67 }] },
    recordReviewInboxApprovalCommand: expect.stringContaining(`--receipt ${own} --write`),
    postProductionExecutionResultCommand: expect.stringContaining(`--execution-plan ${own} `),
  })
  expect((await plan(LATEST, TEXT, '--no-write')).receipt).toMatchObject({
    receiptPath: null,
    recordReviewInboxApprovalCommand: expect.stringMatching(/^Rerun .* <lane-execution-plan-receipt.json> /),
    postProductionCloseoutAuditCommand: expect.stringMatching(/^Rerun .* <approved-execution-plan-receipt> /),
  })
})

test.each([
  [LATEST, [{ ageMs: 0 }, { ageMs: 600_001 }], 'but it is stale'],
  [LATEST, [{ created_at: null }], 'but it is missing a timestamp'],
  [LATEST, [{ created_at: '2999-01-01T00:00:00Z' }], null],
  [LATEST, [{ content: `${NOTE} Thanks.` }], 'could not find an exact Human approval note'],
  [LATEST, [{}, { content: HOLD }], 'voided by the later note v2'],
  [LATEST, [{ content: HOLD }, {}], null],
  ['task:TRQ-309:v1', [{}, { content: HOLD }], 'voided by the later note v2'],
  ['task:trq-309:v1', [{ content: `Yes. ${TEXT}`, ageMs: 9e9 }], null],
  ['task:TRQ-309:v1', [{ content: TEXT.toLowerCase() }], 'does not contain the exact approval text'],
  ['task:TRQ-309:v2', [{}], 'was not found in task messages'],
  ['review-inbox:accepted-proof', [], null],
  ['review-inbox:needs-human', [], 'is not approved; status is needs-human'],
  ['review-inbox:approved', [], 'does not contain the exact approval text'],
  ['review-inbox:other', [], 'was not found in Review Inbox items'],
  ['manual-human-approval:ann', [], 'are not machine-verifiable'],
  ['trust-me', [], 'unsupported approval reference trust-me'],
])('%s with the notes %j: %s', async (ref, notes: (Fields & { ageMs?: number })[], blocker) => {
  const { plan, write, now } = askableLane()
  const messages = notes.map(({ ageMs = 0, ...note }, index) => ({
    version: index + 1,
    content: NOTE,
    created_at: now - ageMs,
    ...note,
  }))
  for (const [status, ask] of [
    ['accepted-proof', TEXT],
    ['needs-human', TEXT],
    ['approved', 'Something else'],
  ])
    write(
      `nuvro/features/review-inbox/items/${status}.md`,
      `# Ask\n\n> id: ${status}\n> status: ${status}\n\n## Decision Needed\n\n${ask}\n`,
    )
  const { exitStatus, receipt } = await plan(ref, TEXT, '--fixture-task', write('task.json', { messages }))
  expect([exitStatus, receipt.approvalCaptured]).toEqual([0, !blocker])
  expect(receipt.blockers.at(-1)).toEqual(blocker ? expect.stringContaining(blocker) : undefined)
  expect(receipt.postProductionExecutionResultCommand).toMatch(blocker ? /^suppressed/ : /^npm run/)
})

test('a captured approval stays through a refresh, but not for another master or other commits', async () => {
  const { plan, run, notes, receipt, lanePacket, now, ago } = askableLane({
    lanePrs: [{ number: 67, headSha: 'a1' }],
    generatedAt: new Date(Date.now() - 60_000).toISOString(),
  })
  notes({ version: 4, content: NOTE, created_at: now - 30_000 })
  const captured = (await plan(LATEST)).receipt
  expect(captured).toMatchObject({
    approvalCaptured: true,
    approvedCommits: [{ number: 67, headSha: 'a1' }],
  })
  const link = ({ receiptPath: laneExecutionPlanReceipt, ...plan }: Fields) =>
    receipt('lane-ask-bundle', { ...plan, laneExecutionPlanReceipt })
  link(captured)
  const refreshed = (await run(laneExecutionPlanStep)).receipt
  expect(refreshed).toMatchObject({ approvalCaptured: true, approvalRef: 'task:TRQ-309:v4' })
  link(refreshed)
  const laneIntegration = { currentWithLatestPreflight: true, targetBackendMasterSha: 'm2' }
  lanePacket(LANE, 0, { ...PACKET, freshness: { laneIntegration }, generatedAt: ago(0) })
  expect((await run(laneExecutionPlanStep)).receipt.status).toBe('needs-human-approval')
  lanePacket(LANE, 0, { ...PACKET, lanePrs: [{ number: 67, headSha: 'b2' }], generatedAt: ago(0) })
  expect((await plan(LATEST)).receipt).toMatchObject({
    approvalCaptured: false,
    blockers: [expect.stringContaining('other commits of #67')],
  })
})

test.each([
  ['Merge PR 67 only, deploy, run the canaries', []],
  ['Merge #670 only, deploy, run the canary', ['lane id or PR number']],
  [`${LANE} may be merged`, ['merge', 'deploy', 'live canary', 'only']],
])('the approval "%s" lacks %j', async (text, missing) => {
  const { plan, write } = askableLane()
  const task = write('task.json', { messages: [{ version: 1, content: text }] })
  const { receipt } = await plan('task:TRQ-309:v1', text, '--fixture-task', task)
  expect([receipt.approvalScope.missing, receipt.approvalCaptured]).toEqual([missing, missing.length === 0])
})

test('a packet that disagrees with the status holds the lane, and so does a status without it', async () => {
  const { run, write } = askableLane({
    laneId: 'lane-d-media',
    safeToAskHumanApproval: false,
    safeToAct: true,
  })
  const held = await run(laneExecutionPlanStep)
  expect([held.exitStatus, held.receipt.status]).toEqual([2, 'hold-for-refresh'])
  expect(held.receipt.blockers).toEqual([
    `lane packet laneId must be ${LANE}`,
    'lane packet safeToAskHumanApproval must match current company-shape lane status',
    'lane packet must preserve safeToAct=false',
    expect.stringMatching(
      /^missing human approval capture for this lane: approval text, human approval source/,
    ),
  ])
  const { receipt } = await run(laneExecutionPlanStep, ['--fixture-status', write('status.json', {})])
  expect(receipt).toMatchObject({ mode: 'fixture', lanePacket: null })
  expect(receipt.blockers[0]).toBe('lane is missing from current company-shape status')
  expect(await run(laneExecutionPlanStep, '--lane nope')).toMatchObject({
    exitStatus: 1,
    receipt: { status: 'unknown-lane' },
  })
})

test('a tool that fails is a blocker; a task store that is damaged ends the step', async () => {
  const { plan, nuvro, env, write } = askableLane()
  const blocker = async () => (await plan(LATEST)).receipt.blockers.at(-1)
  expect(await blocker()).toMatch(/^failed to read TRQ-309: .*no task TRQ-309/)
  nuvro.answer({ 'task show': { prints: 'Oops' } })
  expect(await blocker()).toMatch(/^failed to parse TRQ-309: /)
  env.NUVRO_TASKS_DB = write('tasks.db', 'This is no database, whatever its name says.')
  await expect(plan(LATEST)).rejects.toThrow('not a database')
})

test('the task store numbers the tasks of each folder by their age', async () => {
  const HOME = temporaryFolder()
  mkdirSync(join(HOME, '.nuvro'))
  const db = new SQLite(join(HOME, '.nuvro/tasks.db'))
  db.exec(`
    CREATE TABLE tasks (id, workspace_root, created_at);
    CREATE TABLE task_events (task_id, version, actor, event_type, payload, created_at);
    INSERT INTO tasks VALUES ('a', '/work/tarquen', 2), ('b', '/work/tarquen', 1), ('c', '/other', 0);
    INSERT INTO task_events VALUES
      ('a', 3, 'ann', 'message', '{"content":"Yes"}', 9), ('a', 2, 'bo', 'message', '{', 8), ('a', 1, 'bo', 'created', '{}', 7);
  `)
  db.close()
  expect((await loadTaskFromDb('/work/tarquen', { HOME }, 'TRQ-2'))?.messages).toEqual([
    { version: 2, actor: 'bo', content: '', created_at: 8 },
    { version: 3, actor: 'ann', content: 'Yes', created_at: 9 },
  ])
  expect(await loadTaskFromDb('/work/tarquen', { HOME }, 'TRQ-3')).toBeNull()
  expect(['/ab', '/audio', '/Garden-App', '/'].map(workspaceRefPrefix)).toEqual(['ABX', 'AUD', 'GRD', 'TSK'])
})
