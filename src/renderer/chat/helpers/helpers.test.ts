import { expect, test } from 'vitest'
import type { ChatHelper, Message, ToolUseBlock } from '../../../types'
import { endHelperObservation, updateChatHelpers } from './chatHelpers'
import { parseChecklistPlan } from './checklistPlan'
import { engineHandoffFromTool, recordEngineHandoffResult } from './engineHandoff'
import { latestThreadArtifact } from './threadArtifact'
import { chatsWithNews, SEEN_FROM_THE_START, threadStatuses, withSeen } from './threadStatus'

const rowAfter = (...updates: Parameters<typeof updateChatHelpers>[1]) => updateChatHelpers([], updates)[0]

test("a helper's row goes forward only, until the helper is launched again", () => {
  const begun = { id: 'h', status: 'working', at: 10, task: 'Read', contacts: [null, 'h'] } as const
  const early = { id: 'h', status: 'starting', at: 20 } as const
  const done = { id: 'h', status: 'finished', at: 30, response: 'All read', finalResponse: true } as const
  const late = { id: 'h', status: 'working', at: 40, response: 'Reading' } as const
  const again = { id: 'h', status: 'working', at: 50, restarted: true, task: 'Write' } as const

  const row = { id: 'h', model: '', task: 'Read', contacts: [null], contactTimes: [10], startedAt: 10 }
  expect(rowAfter({ ...begun, contacts: [...begun.contacts] }, early)).toEqual({ ...row, status: 'working' })
  expect(rowAfter({ ...begun, contacts: [...begun.contacts] }, done, late)).toEqual({
    ...row,
    status: 'finished',
    endedAt: 30,
    response: 'All read',
    finalResponse: true,
  })
  expect(rowAfter({ ...begun, contacts: [...begun.contacts] }, done, again)).toEqual({
    id: 'h',
    status: 'working',
    model: '',
    task: 'Read',
    startedAt: 50,
  })
})

test('rows without news stay the very same list', () => {
  const rows: ChatHelper[] = [{ id: 'h', status: 'finished', model: 'm', task: 't', endedAt: 5 }]
  expect(
    updateChatHelpers(rows, [
      { id: 'h', status: 'working', at: 9 },
      { id: 'new', at: 9 },
    ]),
  ).not.toBe(rows)
  expect(
    updateChatHelpers(rows, [
      { id: 'h', status: 'finished', at: 9 },
      { id: 'new', at: 9 },
    ]),
  ).toBe(rows)
  expect(endHelperObservation(rows)).toBe(rows)
  expect(endHelperObservation([{ ...rows[0]!, status: 'working' }])).toMatchObject([{ status: 'unknown' }])
})

const bash = (command: string, description = ''): ToolUseBlock => ({
  type: 'tool_use',
  tool: 'Bash',
  id: 'call',
  input: { command, description },
})

test.each([
  ['nuvro engine ask --engines codex,claude,none "Is it safe?"', ['Codex', 'Claude'], 'ask', 'Is it safe?'],
  ['env A=1 /opt/bin/nuvro engine codex TRQ-12 > out.txt rest', ['Codex'], 'build', 'TRQ-12'],
  ['nuvro engines dispatch --engine=devin --timeout 9 Mend it; echo done', ['Devin'], 'build', 'Mend it'],
  ['nuvro engine validate --engine codex --prompt-file p.md', ['Codex'], 'review', 'Assigned task'],
  [`bash -lc 'nuvro engine claude "a && b"'`, ['Claude'], 'ask', 'a && b'],
  ['claude -p --model claude-opus-5-5 "Why?"', ['Claude'], 'ask', ''],
])('%s asks another engine', (command, engines, kind, task) => {
  expect(engineHandoffFromTool(bash(command))).toMatchObject({ caller: 'Nuvro', engines, kind, task })
})

test.each([
  'echo nuvro engine codex "do it"',
  'echo "nuvro engine codex now; nuvro engine codex now"',
  'git commit -m "x && nuvro engine codex do"',
  'A=1 env nuvro engine codex do',
  'nuvro engine ask --engine codex',
  'nuvro engine ask --engine codex --jobs jobs.json do',
  'nuvro engine codex do --help',
  'nuvro engine codex one && nuvro engine codex two',
])('%s asks none', command => {
  expect(engineHandoffFromTool(bash(command))).toBeUndefined()
})

test('the longest commands are read like any other', () => {
  // So many that anything slower than linear would outlast the test run.
  for (const piece of Array(30).fill(['"\\" ', '\' " ', 'a=b ', '\\"', '>;|', '\n']).flat())
    expect(engineHandoffFromTool(bash(`nuvro ${piece.repeat(32_000)}`.slice(0, 32_000)))).toBeUndefined()
})

test('the answer is written into the call that waits for it, once', () => {
  const handoff = engineHandoffFromTool(bash('nuvro engine codex go'))!
  const tool = { id: 'call#2', label: 'Ask', done: false, handoff }
  const message: Message = {
    id: 'm',
    role: 'assistant',
    createdAt: 1,
    toolCalls: [tool],
    parts: [{ id: 'p', type: 'tool', tool }],
  }
  const answered = recordEngineHandoffResult(message, 'call', [{ text: 'x'.repeat(7000) }])
  const [call] = answered.toolCalls!
  expect(call?.handoff).toMatchObject({ received: true, failed: false })
  expect(call?.handoff?.response).toBe(`${'x'.repeat(6000)}\n[Response shortened]`)
  expect(answered.parts).toEqual([{ id: 'p', type: 'tool', tool: call }])
  expect(recordEngineHandoffResult(answered, 'call', 'again')).toBe(answered)
  expect(recordEngineHandoffResult(message, 'call', '{"exit_code":2}').toolCalls?.[0]?.handoff?.failed).toBe(
    true,
  )
})

test('a plan is read from a checklist', () => {
  const text = `# Garden\n## Summary:\n- Water less\n## Phase 1：\n- [x] Dig\n1. Plant\n## Empty\n`
  expect(parseChecklistPlan(text)).toEqual({
    title: 'Garden',
    summary: ['Water less'],
    phases: [
      {
        title: 'Phase 1',
        steps: [
          { text: 'Dig', done: true },
          { text: 'Plant', done: false },
        ],
      },
    ],
  })
  expect(parseChecklistPlan('- [x] Only one')).toBeUndefined()
  expect(parseChecklistPlan('- [ ] One\n- [ ] Two')?.phases[0]?.title).toBe('Steps')
})

test('the newest plan or change is what the chat has brought forth', () => {
  const say = (id: string, text: string, files_changed?: string[]) =>
    ({ id, role: 'assistant', createdAt: 1, text, receipt: { files_changed } }) as Message
  const plan = say('plan', '- [ ] One\n- [ ] Two')
  expect(latestThreadArtifact([plan, say('talk', 'Hello')])).toMatchObject({
    kind: 'plan',
    messageId: 'plan',
  })
  expect(latestThreadArtifact([plan, say('diff', 'Done', ['a', 'b'])])?.title).toBe('2 files changed')
})

test('a chat has news until the person has looked', () => {
  const row = (id: string, updatedAt: number, lastTurn?: 'needs_you' | 'failed') =>
    ({ id, updatedAt, lastTurn, projectId: 'p', title: '', createdAt: 0 }) as const
  const seen = { [SEEN_FROM_THE_START]: 100 }
  const chats = chatsWithNews(
    {
      p: [row('old', 50), row('new', 200), row('ask', 60, 'needs_you'), row('known', 60, 'failed')],
      q: [row('shown', 200), row('beside', 200)],
    },
    seen,
  )
  const statuses = threadStatuses(chats, new Set(['runs']), seen, ['shown', 'beside'])
  expect(statuses).toEqual({ new: 'finished', ask: 'needs_you', runs: 'running' })
  const after = withSeen(seen, 'new', 200, 300)
  expect(threadStatuses(chats, new Set(), after, [])).not.toHaveProperty('new')
  expect(withSeen(after, 'new', 200, 400)).toBe(after)
})
