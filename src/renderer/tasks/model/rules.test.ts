import { expect, test } from 'vitest'
import type { TaskProjectionTask } from '../../../types'
import { loadTaskDetail } from '../detail/loadTaskDetail'
import { humanNeedsForTask, laneForTask } from './lanes'
import { mergeTaskPage } from './mergeTaskPage'
import { buildTaskChatPrompt } from './prompts'
import { reviewCapabilityLanes } from './reviewLanes'
import { parseTaskStageUpdate } from './stageUpdate'
import { proofTargetLine, taskNextMoveLine } from './taskLines'
import { VERIFICATION_READY, type VerificationChatEvent, verificationChatState } from './verificationChat'

const task = (fields: Partial<TaskProjectionTask> = {}): TaskProjectionTask => ({
  id: 'a1',
  title: 'Sow beans',
  status: 'open',
  current_version: 1,
  messages: [],
  events: [],
  ...fields,
})
const note = (content: string) => ({ version: 1, actor: 'ada', content, created_at: 1 })
const event = (event_type: string, actor: string) =>
  ({ event_id: '', task_id: 'a1', version: 1, created_at: 1, event_type, actor }) as const
const stopped = [event('completed', 'human'), event('message', 'ada')]

// biome-ignore format: a table
test.each<[Partial<TaskProjectionTask>, string, string[], string]>([
  [{}, 'capture', ['shape'], 'Shape the raw idea'],
  [{ tag: ' Idea', metadata: { verify: 'npm test' }, messages: [note('Hm')] }, 'capture', [], 'Promote this'],
  [{ metadata: { verify: 'npm test' } }, 'plan', [], 'Approve the plan'],
  [{ title: 'Too late?', tag: 'question' }, 'plan', ['clarify', 'answer'], 'Answer the open question'],
  [{ status: 'claimed', metadata: { stage: 'plan' } }, 'plan', [], 'Define the verifier'],
  [{ status: 'claimed', claimed_by: 'ada' }, 'doing', [], 'Get proof from ada'],
  [{ status: 'done', review: { reward: 0 } }, 'validate', ['approve'], 'Approve proof'],
  [{ status: 'failed' }, 'validate', ['decision'], 'Decide unblock path'],
  [{ status: 'failed', title: 'Beans?', events: stopped }, 'done', [], 'Stopped.'],
  [{ status: 'failed', events: [...stopped, event('completed', 'ada')] }, 'validate', ['decision'], 'Decide unblock path'],
  [{ status: 'failed', review: { reward: 1, next_task: 'Water them' } }, 'done', [], 'Next task: Water them'],
])('%j stands in %s', (fields, lane, needs, move) => {
  expect([laneForTask(task(fields)), humanNeedsForTask(task(fields))]).toEqual([lane, needs])
  expect(taskNextMoveLine(task(fields))).toContain(move)
})

test('a task without proof or verifier counts its whole history', () => {
  expect(proofTargetLine(task({ history: { event_count: 1 } }))).toBe('Evidence: 1 event, 0 notes')
})

test('the last stage block counts, up to its first blank line', () => {
  const text =
    'TASK_STAGE_UPDATE\nstage: plan\n\nTASK_STAGE_UPDATE\r\n\r\nStage: DO\r\nconfidence: 1.7\r\nproof: "npm test"\r\n\r\nblocker: no'
  expect(parseTaskStageUpdate(text)).toMatchObject({ stage: 'do', confidence: 1, proofNeeded: 'npm test' })
  expect(parseTaskStageUpdate(text)).not.toHaveProperty('blocker')
  expect(parseTaskStageUpdate('TASK_STAGE_UPDATE\nstage: plan\nconfidence: high')?.confidence).toBeNull()
  expect(parseTaskStageUpdate('TASK_STAGE_UPDATE\nstage: doing')).toBeNull()
  for (const dressed of [
    '- stage: do\n- proof_needed: npm test',
    '"stage": "do",\n"proof_needed": "npm test"',
    '**stage:** do\n**proof_needed:** `npm test`',
    '* **Stage**: **Do** (in progress)\n* **Proof needed**: npm test',
  ])
    expect(parseTaskStageUpdate(`**TASK_STAGE_UPDATE**\n${dressed}`), dressed).toMatchObject({
      stage: 'do',
      proofNeeded: 'npm test',
    })
})

test('a page adds to a task and takes nothing away', () => {
  const known = task({
    tag: 'beds',
    messages: [note('Short')],
    review: { proof: 'p', reward: 0 },
    commands: { chat: 'c' },
  })
  const page = {
    task: { title: '', tag: null, ref: 'GAR-1' },
    review: { reward: 1 },
    actions: { step_command: 's' },
    chat: { recent_messages: [] },
  }
  expect(mergeTaskPage(known, page)).toMatchObject({
    title: 'Sow beans',
    tag: 'beds',
    display_id: 'GAR-1',
    messages: [note('Short')],
    review: { proof: 'p', reward: 1 },
    commands: { chat: 'c', step: 's' },
  })
})

test('whether an agent may take a review lane can depend on its selected task', () => {
  const depends = { safe_for_agent: 'depends_on_selected_next_action', step_action: 'human_accept_waiting' }
  const capabilities = {
    filters: { review_state: { accepted: ['go-on', ' ', 'certified'] } },
    current_step: { lanes: { 'go-on': depends, certified: depends } },
  }
  expect(
    reviewCapabilityLanes(capabilities, () => 0, {
      go_on: { next_action: 'continue_work', ref: 'GAR-1', title: 'Sow' },
    }),
  ).toMatchObject([
    { label: 'Go on', safeForAgent: true, humanAcceptOnly: false, detail: 'GAR-1 · Sow' },
    { safeForAgent: false, humanAcceptOnly: true, detail: 'Human accept waiting' },
  ])
})

test('a chat prompt leaves out what the task lacks, and is manual in every mode', () => {
  const item = { key: '', lane: 'capture', project: { id: 'p', name: 'Garden' }, task: task() } as const
  const policy = {
    driver: 'Codex',
    reviewer: 'Council',
    timebox: '1 hour',
    automation: 'turbo',
    autoApprove: false,
  } as const
  const prompt = buildTaskChatPrompt(item, 'Go.', policy)
  expect(prompt).toContain(
    '- status: open\n- human_needed: shape\n- project: Garden\nExecution policy:\n- driver: Codex',
  )
  expect(prompt).toContain('- timebox: 1 hour\nAutomation: manual.')
  const order = buildTaskChatPrompt(item, 'Get it done.', policy, { notes: 'No discount.', isToBeDone: true })
  expect(order).toContain('What was asked for:\n<task_notes>\nNo discount.')
  expect(order).not.toContain('before execution')
})

test('a failed verification shows when its attempt ends, and stays until it is cleared', () => {
  const events: VerificationChatEvent[] = [
    { type: 'start', attempt: 1 },
    { type: 'start', attempt: 2 },
    { type: 'fail', attempt: 1, message: 'No' },
    { type: 'fail', attempt: 9, message: 'Stray' },
    { type: 'finish', attempt: 1 },
    { type: 'finish', attempt: 2 },
  ]
  const after = (count: number) => events.slice(0, count).reduce(verificationChatState, VERIFICATION_READY)
  expect(after(4).kind).toBe('starting')
  expect(after(6)).toEqual({ kind: 'failed', requests: [], message: 'No' })
  expect(verificationChatState(after(6), { type: 'clear' })).toEqual(VERIFICATION_READY)
})

test('details are found by a reference, with the last twelve notes, and never those of another task', async () => {
  const messages = Array.from({ length: 20 }, (_, at) => note(`${at}`))
  const page = { task: task({ display_id: 'GAR-1', messages, metadata: { latest_agent_proof: 'Sown' } }) }
  const bridge = { readTaskPage: async () => ({ ok: true, page }) as const }
  expect(await loadTaskDetail(bridge, '/g', 'GAR-1')).toMatchObject({
    owner: 'Unassigned',
    proof: 'Sown',
    notes: messages.slice(8),
  })
  expect(await loadTaskDetail(bridge, '/g', 'GAR-2')).toEqual({
    error: 'The task response did not match this task.',
  })
})
