import { expect, test } from 'vitest'
import type { Bridge } from '../../../../bridge/page'
import { fakeBridge } from '../../../../test/support/fakeIpc'
import type { Attachment, Backend, Message } from '../../../types'
import { buildNuvro2ContinuationMessages } from '../../cloudEngine/cloudLanes'
import { cloudEngineLabel } from '../../engines/engineNames'
import { buildReceiptRecoveryPrompt } from './recoveryPrompt'
import { toldBy } from './sessionMemory'
import { buildEngineSwitchRecap } from './transcript'
import { buildTurnPrompt, type PromptFacts } from './turnPrompt'

const said = (role: Message['role'], text: string): Message => ({ id: text, role, text, createdAt: 1 })
const history = [said('user', 'Which vine?'), said('assistant', 'The old\none.')]
const bridge: Bridge = {
  ...fakeBridge().tarquen,
  readProjectMemberDesk: async () => ({ content: null, files: [], logs: [] }),
  readCwdNuvro: async () => ({ content: 'BRIEF' }),
  readProjectNuvroDoc: async (_, type) => ({ content: `${type} document` }),
  readFile: async path => (path === '/v/a.md' ? { content: 'x'.repeat(12_001) } : { error: 'gone' }),
  listDir: async path => ({ path, parent: '', files: ['.git', 'rows'].map(name => ({ name, isDir: true })) }),
}
const facts = {
  request: 'Prune it.',
  history,
  project: { name: 'Vineyard', path: '/v', kind: 'local' as const },
}
const RECAP = 'switched to you:\n\n<chat_so_far>\nUser: Which vine?\n\nAssistant: The old\none.'
const session = { id: 's1', told: {} }
const promptFor = async (more: Partial<PromptFacts> & Pick<PromptFacts, 'backend'>) =>
  (await buildTurnPrompt(bridge, { ...facts, ...more })).text

test.each<[Backend, boolean, string[], string[]]>([
  ['claude', false, ['BRIEF', RECAP], ['Snapshot']],
  ['codex', true, ['## Chat turn rules (local Codex)'], ['BRIEF', 'Which vine?']],
  ['cursor', false, ['# Recent Thread\n<chat_so_far>\nUser: Which vine?'], [RECAP]],
  ['nuvro2-pro', false, ['Active project: Vineyard'], ['Which vine?']],
  ['muse', false, ['\n\n/rows\n  /rows\n    /rows\n\n---'], ['.git']],
])(
  '%s is told what it lacks, and the person’s words come last',
  async (backend, hasSession, told, untold) => {
    const prompt = await promptFor({ backend, session: hasSession ? session : undefined })
    expect(prompt).toMatch(/## Nuvro response contract.*\n\n---\n\nPrune it\.$/s)
    for (const words of told) expect(prompt).toContain(words)
    for (const words of untold) expect(prompt).not.toContain(words)
  },
)

test('a chat about a member, a feature and documents brings them along, once', async () => {
  const context = { teamMember: 'ada', feature: 'trellis', attachedDocs: ['/v/gone.md', '/v/a.md'] }
  const turn = { ...facts, backend: 'claude', session, context } as const
  const { text, blocks } = await buildTurnPrompt(bridge, turn)
  expect(text.split('\n\n---\n\n').slice(1)).toEqual([
    '## Nuvro Team Member: ada\n\n<document>\nteam document\n</document>',
    '## Nuvro Feature: trellis\n\n<document>\nfeature document\n</document>',
    `## Attached Doc: a.md\n\n<document>\n${'x'.repeat(12_000)}\n...[truncated]\n</document>`,
    'Prune it.',
  ])
  const knowing = { ...session, told: toldBy(blocks) }
  expect(await promptFor({ ...turn, session: knowing })).toBe('Prune it.')
  expect(await promptFor({ ...turn, session: knowing, missed: history })).toMatch(
    /^Said in this chat since.*Which vine\?.*\n\n---\n\nPrune it\.$/s,
  )
})

test.each<Backend>(['claude', 'codex', 'cursor', 'nuvro2-pro', 'muse'])(
  'a long plan and what was asked last reach %s in their own form, also when another engine has failed after them',
  async backend => {
    const plan = Array.from({ length: 60 }, (_, step) => `${step + 1}. Prune\n   row ${step + 1} by hand.`)
    const failed: Message = { ...said('assistant', "You've hit your limit"), turnOutcome: 'failed' }
    const asked = `Prune these:\n${'  - an old row\n'.repeat(200)}The last.`
    const proposed = { label: 'Proposing a plan', done: true, plan: plan.join('\n') }
    const attachments = [{ path: '/v/rows.csv' } as Attachment]
    const history = [
      { ...said('assistant', 'Shall I?'), toolCalls: [proposed] },
      { ...said('user', asked), attachments },
      failed,
    ]
    const text = await promptFor({ backend, history })
    const brought = JSON.stringify(buildNuvro2ContinuationMessages(history))
    const read = cloudEngineLabel(backend) ? brought : JSON.stringify(text)
    for (const whole of [plan.join('\n'), `${asked}\n\nAttached: /v/rows.csv`])
      expect(read.split(JSON.stringify(whole).slice(1, -1))).toHaveLength(2)
    expect(read.split('1. Prune')).toHaveLength(7)
  },
)

test('an engine gets its own command alone, and one without commands takes it for a message', async () => {
  const request = '/hello Ada'
  expect(await promptFor({ backend: 'claude', request })).toBe(request)
  for (const backend of ['codex', 'nuvro2-pro', 'muse'] as const)
    expect(await promptFor({ backend, request })).toMatch(
      /## Nuvro response contract.*\n\n---\n\n\/hello Ada$/s,
    )
})

test('work on a task is no chat reply for Codex, and nobody is there to reply', async () => {
  const CHAT = /not a dispatched mission|wait for the reply/
  expect(await promptFor({ backend: 'codex' })).toMatch(CHAT)
  const work = await promptFor({ backend: 'codex', taskContext: { taskId: 'a1', projectPath: '/v' } })
  expect(work).not.toMatch(CHAT)
})

test('a recap keeps the newest messages that fit', () => {
  expect(buildEngineSwitchRecap(history, 30)).toMatch(/\n<chat_so_far>\nAssistant: The old\none\.\n</)
  expect(buildEngineSwitchRecap(history, 20)).toBe('')
})

test('a recovery tells what the turn had done', () => {
  const tool_events = Array(11).fill({ tool: 'bash', args: { command: 'ls' }, result: { status: 'ok' } })
  const receipt = { schema: 'receipt', success: false, files_changed: ['a.md'], tool_events }
  const prompt = buildReceiptRecoveryPrompt('handoff', ' Prune. ', receipt, 'Half done')
  expect(prompt).toContain(
    'request:\nPrune.\nNuvro receipt:\nstatus: unknown\nsuccess: false\nfiles_changed:\n- a.md\n',
  )
  expect(prompt).toMatch(/\n10\. bash: ls \(ok\)\n\nLast assistant text:\nHalf done$/)
})
