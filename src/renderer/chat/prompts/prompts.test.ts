import { expect, test } from 'vitest'
import type { Bridge } from '../../../../bridge/page'
import type { Backend, Message } from '../../../types'
import { buildReceiptRecoveryPrompt } from './recoveryPrompt'
import { buildEngineSwitchRecap } from './transcript'
import { buildTurnPrompt } from './turnPrompt'

const said = (role: Message['role'], text: string): Message => ({ id: text, role, text, createdAt: 1 })
const history = [said('user', 'Which vine?'), said('assistant', 'The old\none.')]
const bridge: Partial<Bridge> = {
  readCwdNuvro: async () => ({ content: 'BRIEF' }),
  readProjectNuvroDoc: async (_, type) => ({ content: `${type} document` }),
  readFile: async path => (path === '/v/a.md' ? { content: 'x'.repeat(12_001) } : { error: 'gone' }),
  listDir: async path => ({ path, parent: '', files: ['.git', 'rows'].map(name => ({ name, isDir: true })) }),
}
const facts = {
  history,
  hasSession: false,
  project: { name: 'Vineyard', path: '/v', kind: 'local' as const },
}
const RECAP = 'switched to you:\n\nUser: Which vine?\n\nAssistant: The old one.'

test.each<[Backend, boolean, string[], string[]]>([
  ['claude', false, ['BRIEF', RECAP], ['Snapshot']],
  ['codex', true, ['## Chat turn rules (local Codex)'], ['BRIEF', 'Which vine?']],
  ['cursor', false, ['# Recent Thread\nUser: Which vine?'], [RECAP]],
  ['nuvro2-pro', false, ['Active project: Vineyard'], ['Which vine?']],
  ['muse', false, ['\n\n/rows\n  /rows\n    /rows\n\n---'], ['.git']],
])(
  '%s is told what it lacks, and the person’s words come last',
  async (backend, hasSession, told, untold) => {
    const prompt = await buildTurnPrompt(bridge, 'Prune it.', { ...facts, backend, hasSession })
    expect(prompt).toMatch(/## Nuvro response contract.*\n\n---\n\nPrune it\.$/s)
    for (const words of told) expect(prompt).toContain(words)
    for (const words of untold) expect(prompt).not.toContain(words)
  },
)

test('a chat about a member, a feature and documents brings them along', async () => {
  const context = { teamMember: 'ada', feature: 'trellis', attachedDocs: ['/v/gone.md', '/v/a.md'] }
  const prompt = await buildTurnPrompt(bridge, 'Go.', {
    ...facts,
    backend: 'claude',
    hasSession: true,
    context,
  })
  expect(prompt.split('\n\n---\n\n').slice(1)).toEqual([
    '## Nuvro Team Member: ada\n\nteam document',
    '## Nuvro Feature: trellis\n\nfeature document',
    `## Attached Doc: a.md\n\n${'x'.repeat(12_000)}\n...[truncated]`,
    'Go.',
  ])
})

test('an engine’s own command stays at the start', async () => {
  expect(await buildTurnPrompt(bridge, '/compact', { ...facts, backend: 'claude' })).toBe('/compact')
})

test('a long plan reaches the turn that carries it out', async () => {
  const history = [said('assistant', `${'Step. '.repeat(300)}Last step.`)]
  expect(await buildTurnPrompt(bridge, 'Go.', { ...facts, history, backend: 'claude' })).toContain(
    'Last step.',
  )
})

test('a recap keeps the newest messages that fit', () => {
  expect(buildEngineSwitchRecap(history, 30)).toMatch(/you:\n\nAssistant: The old one\.\n\n---\n\n$/)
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
