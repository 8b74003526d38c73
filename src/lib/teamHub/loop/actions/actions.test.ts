import { chmodSync, existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { writeTree } from '../../../../../test/support/cloudFolders/trees'
import { teamLoopAtWork } from '../../../../../test/support/teamLoopAtWork'
import { sendSignal } from '../../../base/process/sendSignal'
import { commanderSupervisorNextGoalActions, supervisorSidecarActions } from '../runner/candidates'
import type { LoopAction, LoopTickAction } from '../runner/types'
import { executeAction } from './executeAction'
import { actionErrorDetails } from './failures'
import { kickMemberOperateBatch } from './memberBatch'

function atWork(env = {}) {
  const loop = teamLoopAtWork(env)
  const { projectPath, host } = loop
  writeTree(projectPath, { 'nuvro/team/ava/MEMBER.md': '# Ava' })
  const tasks = () => loop.state('tasks.projection.json').tasks
  return {
    ...loop,
    act: (action: LoopAction, msLeft = 150_000) =>
      executeAction(action, {
        projectPath,
        host,
        deadline: Date.now() + msLeft,
        tasks: existsSync(join(projectPath, '.nuvro/state/tasks.projection.json')) ? tasks() : [],
      }).catch(actionErrorDetails),
    tasks,
  }
}

const tick: LoopTickAction = {
  kind: 'loop_tick',
  executionId: 'loop:weed the beds',
  title: 'Loop tick: Weed',
  commandText: 'run loop for Weed',
  guardrailLine: 'One tick.',
  nextCheckLine: '',
  goalLine: 'Weed',
  runIds: [],
  missionId: null,
  ownerActorId: 'member:project:ava',
}

test('a due goal gets one task, and of the later passes only the first adds a note', async () => {
  const { act, tasks, giveState } = atWork()
  giveState('tasks.projection.json', {
    tasks: [{ id: 'other', title: 'Other', status: 'open', tag: 'agent' }],
  })
  expect(await act(tick)).toMatchObject({ executed: true, currentStepHandoff: { final_stage: 'do' } })
  expect(await act({ ...tick, ownerActorId: 'member:project:gone' })).toMatchObject({ executed: false })
  const noted = tasks()
  await act(tick)
  expect(tasks()).toEqual(noted)
  expect(tasks()).toMatchObject([
    { goal_id: 'team-hub-loop:loop:weed-the-beds', status: 'claimed', claimed_by: 'ava' },
    { id: 'other', status: 'open' },
  ])
  expect(tasks()[0].messages.at(-1).content).toMatch(/reused this in-flight tick .*\nOne tick\.$/)
})

const accepting = {
  step: { step_action: 'doing' },
  page: { stage: { current: 'do' } },
  safety: { claims_work: true, human_accept: true, xp_after_human_accept: true },
}

test.each([
  [
    'the scope selects another task',
    {},
    { 'task current': { prints: { current: { selected_task_id: 'x' } } } },
    /selected x instead of/,
    3,
  ],
  ['the step accepts the work', {}, { 'task current-step': { prints: accepting } }, /failed safety proof/, 6],
  [
    'the tool names no task',
    {},
    { 'task new': { prints: 'Done!' } },
    /^created task id missing for Loop tick: Weed$/,
    2,
  ],
  [
    'the tool refuses',
    {},
    { 'task list': { prints: 'locked', status: 4 } },
    /^nuvro task list .* failed: exit 4: locked$/,
    1,
  ],
  [
    'its owner is no member',
    { ownerActorId: 'member:project:bo' },
    {},
    /has no nuvro\/team\/<slug>\/MEMBER.md/,
    1,
  ],
  ['its mission id reads as an option', { missionId: '--all' }, {}, /invalid id --all/, 0],
])('a tick goes no further when %s', async (_, fields, answers, message, calls) => {
  const { act, tool } = atWork()
  tool.answer(answers)
  expect(await act({ ...tick, ...fields })).toMatchObject({ message: expect.stringMatching(message) })
  expect(tool.calls()).toHaveLength(calls)
})

test('a mission gets 20 seconds however little the pass has left', async () => {
  const { act, commands } = atWork()
  await act({ ...tick, missionId: 'm1' }, 5000)
  expect(commands()[0]).toContain('--max-wall 20 ')
})

test('a mission runs only within what its owner may spend, and counts there', async () => {
  const { act, giveState, commands, tool } = atWork()
  tool.answer({ 'mission run': { prints: { ok: true } } })
  giveState('member-loops.json', { members: { ava: { dailyCapUsd: 1 } } })
  const mission = { ...tick, missionId: 'm1' }
  expect(await act(mission)).toMatchObject({ executed: true })
  expect(await act(mission)).toMatchObject({ code: 'budget_exceeded', skipReason: 'spend_limit' })
  expect(commands()).toHaveLength(1)
})

test('a mission of a teammate who was put to sleep waits until they are woken', async () => {
  const { act, giveState, commands } = atWork()
  giveState('member-loops/ava.stop.json', {})
  expect(await act({ ...tick, missionId: 'm1' })).toMatchObject({ skipReason: 'owner_asleep' })
  expect(commands()).toEqual([])
})

test('a next goal becomes a claimed task that carries the proof', async () => {
  const { act, tasks } = atWork()
  const [action] = commanderSupervisorNextGoalActions(
    { nextDecision: 'next', activeChild: { taskRef: 't9', state: 'done', proof: 'Beans are up' } },
    [{ id: 't9', status: 'done', review: { proof: 'Beans are up' } }],
  )
  expect(await act(action!)).toMatchObject({ executed: true })
  expect(tasks()).toMatchObject([
    {
      claimed_by: 'dozadur-irerod',
      messages: [{ content: expect.stringContaining('\nProof: Beans are up\n') }],
    },
  ])
})

test.each([
  ['answers', 'cat', { status: 'review', review: { proof: expect.stringContaining('Sidecar: prüfen') } }],
  ['fails', 'echo signed out >&2; exit 1', { status: 'failed' }],
])('a sidecar task ends when its worker %s', async (_, program, ending) => {
  const { act, tasks, home, host } = atWork()
  writeTree(home, { codex: `#!/bin/sh\n${program}\n` })
  host.env.TARQUEN_CODEX_BIN = join(home, 'codex')
  chmodSync(host.env.TARQUEN_CODEX_BIN, 0o755)
  const [action] = supervisorSidecarActions([
    { id: 't1', title: 'Buy', objective: 'Supervisor decision: wait\nSidecar while waiting: prüfen' },
  ])
  expect(await act(action!)).toMatchObject({ executed: true, workerLaunch: { mode: 'launched' } })
  await expect.poll(tasks, { timeout: 15_000 }).toMatchObject([ending])
})

test('a batch that lives is never doubled, and a reused process id holds no lock', async () => {
  const { projectPath, host, giveScript, giveState, state } = atWork()
  giveScript('member-operate-batch', 'setTimeout(() => {}, 60_000)')
  const LOCK = 'team-hub-member-operate.lock.json'
  async function kick(changes?: object) {
    if (changes) giveState(LOCK, { ...state(LOCK), ...changes })
    const start = await kickMemberOperateBatch(
      projectPath,
      { autonomyConfirmed: true, askedAt: Date.now() },
      host,
    )
    if (start.kicked) onTestFinished(() => void sendSignal(start.pid, 'SIGKILL'))
    return start.kicked ? 'kicked' : start.reason
  }
  expect(await kick()).toBe('kicked')
  expect(state(LOCK).command).toMatch(/--execute --limit 2 .* --max-wall 900 --confirm-autonomy-policy$/)
  expect(await kick()).toBe('already_running')
  expect(await kick({ startedAt: new Date(Date.now() - 2_011_000) })).toBe('running_overdue')
  expect(await kick({ processIdentity: null, processIdentityUtc: null })).toBe('running_overdue')
  expect(await kick({ processIdentityUtc: 'Mon Jan  1 00:00:00 2001' })).toBe('kicked')
})
