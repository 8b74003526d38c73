import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import SQLite from 'better-sqlite3'
import { expect, test, vi } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import type { Message, Thread } from '../../../types'
import { refreshSavedChatGoals } from './savedGoals'
import { refreshSavedFleet } from './savedHelpers'

const uuid = (n: number) => `00000000-0000-0000-0000-00000000000${n}`
const LEAD = uuid(0)
const LAUNCH_S = 1_800_000_000

const chatWith = (reply: Partial<Message>) =>
  ({ sessionId: LEAD, messages: [{ id: 'm', role: 'assistant', ...reply }] }) as Thread

/** A look that a busy machine makes run out of time finds nothing, as it should; the next opening looks again. */
const patiently = <Value>(look: () => Promise<Value>) => expect.poll(look, { timeout: 10_000 })

test('a goal is looked up in the account that knows it, and only while it may go on', async () => {
  const home = temporaryFolder()
  new SQLite(join(home, 'goals_1.sqlite'))
    .exec(`CREATE TABLE thread_goals (thread_id, objective, status, tokens_used, time_used_seconds, created_at_ms, updated_at_ms);
      INSERT INTO thread_goals VALUES ('${LEAD}', 'Sow', 'usage_limited', 7, 9, ${LAUNCH_S}400, ${LAUNCH_S + 9}400)`)
    .close()
  const homes = vi.fn(async () => [temporaryFolder(), home])
  const goal = { threadId: LEAD, objective: 'Sow', status: 'active', createdAt: LAUNCH_S * 1000 }

  const complete = chatWith({ codexGoal: { ...goal, status: 'complete' } })
  expect(await refreshSavedChatGoals(complete, homes)).toBe(complete)
  expect(homes).not.toHaveBeenCalled()

  const active = chatWith({ codexGoal: goal, statusLabel: 'Pursuing goal' })
  expect(await refreshSavedChatGoals(active, () => Promise.reject(new Error('No accounts.')))).toBe(active)
  await patiently(() => refreshSavedChatGoals(active, homes)).toMatchObject({
    messages: [
      { codexGoal: { status: 'usageLimited', tokensUsed: 7 }, statusLabel: 'Goal usage limit reached' },
    ],
  })
})

test('a helper gets the answer of its own launch, from a log of its own account and lead', async () => {
  const home = temporaryFolder()
  mkdirSync(join(home, 'sessions'))
  const turn = (root: string, secondsLater: number, answer: string) => [
    { type: 'task_started', turn_id: root, root_turn_id: root, started_at: LAUNCH_S + secondsLater },
    {
      type: 'item_completed',
      turn_id: root,
      item: {
        type: 'CommandExecution',
        status: 'completed',
        exit_code: 0,
        command: 'claude -p --model opus hi',
      },
    },
    { type: 'task_complete', turn_id: root, last_agent_message: answer, completed_at: LAUNCH_S + 30 },
  ]
  const logs = [
    ['sessions/own', LEAD, [...turn('a', 2, 'x'.repeat(7000)), ...turn('b', 60, 'To a later request')]],
    ['sessions/two-launches', LEAD, [...turn('a', 0, 'One'), ...turn('b', 1, 'Other')]],
    ['sessions/other-lead', uuid(9), turn('a', 0, 'Foreign')],
    ['sessions/../outside', LEAD, turn('a', 0, 'Outside')],
  ] as const
  const database = new SQLite(join(home, 'state_5.sqlite'))
  database.exec(
    'CREATE TABLE threads (id, rollout_path); CREATE TABLE thread_spawn_edges (child_thread_id, parent_thread_id)',
  )
  const helpers = logs.map(([file, lead, events], index) => {
    const id = uuid(index + 1)
    writeFileSync(
      join(home, file),
      events.map(payload => `${JSON.stringify({ type: 'event_msg', payload })}\n`).join(''),
    )
    database.prepare('INSERT INTO threads VALUES (?, ?)').run(id, `${home}/${file}`)
    database.prepare('INSERT INTO thread_spawn_edges VALUES (?, ?)').run(id, lead)
    return { id, status: 'unknown' as const, model: '', task: '', startedAt: LAUNCH_S * 1000 }
  })
  database.close()

  const [own, ...others] = helpers
  await patiently(
    async () => (await refreshSavedFleet(chatWith({ helpers }), async () => [home])).messages[0]!.helpers,
  ).toEqual([
    {
      ...own,
      status: 'finished',
      finalResponse: true,
      endedAt: (LAUNCH_S + 30) * 1000,
      response: `${'x'.repeat(6000)}\n[Response shortened]`,
      enginesUsed: ['Claude · opus'],
    },
    ...others,
  ])
})
