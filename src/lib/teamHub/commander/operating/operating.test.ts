import { expect, test, vi } from 'vitest'
import type { TaskProjectionTask } from '../../../../types'
import { buildOperatingCommand } from './buildCommand'
import { findContinueTargetTask, findSameCommandTask } from './existingWork'
import { runOperatingCommand } from './runCommand'

const context = { projectId: 'p', projectPath: '/p' }
const task = (id: string, fields: object = {}) =>
  ({ id, title: id, status: 'open', messages: [], ...fields }) as unknown as TaskProjectionTask

test.each([
  ['  ', 'empty_input'],
  ['Thanks!', 'small_talk'],
  ['ok, just keep going.', 'continue_active_work'],
  ['keep going and fix the login page', 'work_request'],
  ['status on it - you can find out?', 'status_or_check_in'],
  ['check the logs', 'status_or_check_in'],
  ['fix the blocked login page', 'work_request'],
  ['can you update the error message?', 'work_request'],
  ['the export is broken', 'work_request'],
  ['play music on spotify', 'work_request'],
  [
    'Alien test. Run for 5 minutes and prove Commander is a live orchestrator. End with exact proof.',
    'work_request',
  ],
  ["don't deploy the backend", 'flow_talk'],
  ['why did you delete the branch?', 'flow_talk'],
  ['the release went well', 'flow_talk'],
  ['I dream of an island', 'inspiration_capture'],
  ['fix it', 'underspecified_work'],
  ['make this a task', 'task_needs_done_condition'],
  ['create a task for better updates', 'task_needs_scope'],
  ['text mom something funny', 'external_send_needs_exact_text'],
  ['text mom saying I am late', 'work_request'],
])('"%s" is %s', (text, reason) => expect(buildOperatingCommand(text, context).triage.reason).toBe(reason))

test('a command names its engine, and gets only the guidance that is about it', () => {
  const { note, prompt } = buildOperatingCommand('send my screenshot to the team on slack', {
    ...context,
    targetBackend: 'claude-acp',
    engineModel: 'm',
  })
  expect(note).toContain('Execution backend: claude-acp (m).')
  expect(prompt).toContain('External actions need')
  expect(prompt).not.toContain('Voice desktop action:')
})

test('what is pasted keeps its lines for the worker, and is one line as a title', () => {
  const typed = 'Fix this function:\ndef f(x):\n    if x:\n        return 1\n    return 2'
  const { note, prompt, title } = buildOperatingCommand(typed, context)
  expect(prompt.endsWith(`User input: ${typed}`)).toBe(true)
  expect(note).toContain(typed)
  expect(title).toContain('Fix this function: def f(x): if x: return 1 return 2')
})

test('work goes on with the owner’s newest open task, unless another serves the goal', () => {
  const tasks = [
    task('old', { updated_at: 1, objective: 'Ship the beta' }),
    task('new', { updated_at: 2, claimed_by: 'ana' }),
    task('theirs', { updated_at: 3, metadata: { assigned_to: 'bo' } }),
    task('ended', { updated_at: 4, status: 'done' }),
  ]
  expect([null, 'ship the beta'].map(goal => findContinueTargetTask(tasks, 'ana', goal)?.id)).toEqual([
    'new',
    'old',
  ])
})

test('a repeated line finds its task under another title, but not one that it was only noted on', () => {
  const command = buildOperatingCommand('fix the login page', context)
  const notes = (...contents: string[]) => ({ messages: contents.map(content => ({ content })) })
  const tasks = [task('other', notes('Input: weed', command.note)), task('renamed', notes(command.note))]
  expect(findSameCommandTask(tasks, command)?.id).toBe('renamed')
})

test('the same progress is noted once, and a refused claim doesn’t hold the work up', async () => {
  const open = task('a', { stage_current: 'build' })
  const bridge = {
    claimTask: vi.fn().mockRejectedValue(new Error('held')),
    noteTask: vi.fn(async ({ note }) => ({
      ok: open.messages.push({ content: note, version: 1, actor: null, created_at: 1 }) > 0,
    })),
  }
  const run = () => runOperatingCommand({ text: 'keep going', context, bridge, existingTasks: [open] })
  await run()
  expect(await run()).toMatchObject({
    duplicate: true,
    prompt: expect.stringContaining('Progress so far: status open · stage build\n'),
  })
  expect(bridge.noteTask).toHaveBeenCalledOnce()
})

test.each([
  [{ ok: false }, 'Could not create operating command task.'],
  [{ ok: true }, 'Operating command task was created without an id.'],
  [{ ok: true, task_id: 'abc' }, 'Could not claim ABC.'],
])('a task that answers %j is told as a failure', async (made, error) => {
  const bridge = { createTask: async () => made, claimTask: async () => ({ ok: false }) }
  await expect(runOperatingCommand({ text: 'fix the login page', context, bridge })).rejects.toThrow(error)
})
