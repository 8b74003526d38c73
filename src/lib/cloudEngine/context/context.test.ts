import { expect, test } from 'vitest'
import { IDENTITY_HEADING, readByModel, withContext } from './backendCut'
import { buildNuvro2ConnectionContext } from './connectionContext'
import { normalizeNuvro2PreviousMessages } from './previousMessages'
import { buildNuvro2TeamSnapshot } from './teamSnapshot'
import { createNuvro2BudgetStopMemory, nuvro2MessageAuthorizesWork } from './workContinuation'

const HEAD = `${IDENTITY_HEADING}\nYou are Nuvro 2.\n\n---\n\n`
test.each([
  ['plain words', `${HEAD}hi`, ['Board'], 'Board\n\nhi'],
  ['nothing to tell', `${HEAD}hi`, [''], 'hi'],
  ['a document with a rule', `${HEAD}hi`, ['a\n---\nb'], 'a\n---\nb\n\nYou are Nuvro 2.\n\n---\n\nhi'],
  ['words with a rule', 'Rules\n\n---\n\na\n---\nhi', ['Board'], 'Board\n\nRules\n\n---\n\na\n---\nhi'],
])('the model reads what this computer knows, and then the words: %s', (_, message, blocks, read) => {
  expect(readByModel(withContext(message, blocks))).toBe(read)
})

test('the snapshot lists the newest work and says how old it is', () => {
  const now = Date.parse('2026-03-10T12:00:00Z')
  const ago = (hours: number) => now - hours * 3_600_000
  const tasks = [
    ...[7, 6, 5, 4, 3, 2, 1].map(hours => ({
      title: `W${hours}`,
      status: 'claimed',
      updated_at: ago(hours),
    })),
    { title: 'x'.repeat(91), status: 'done', done_at: new Date(ago(47)).toISOString(), display_id: 'T-1' },
    { title: 'Long ago', status: 'done', done_at: ago(49) },
    { title: 'Later', status: 'open' },
    { status: 'open' },
  ]
  const projection = { schema: 'nuvro.task_projection.v1', generated_at: String(ago(7)), tasks }
  expect(buildNuvro2TeamSnapshot(projection, { now }).split('\n').slice(1)).toEqual([
    expect.stringMatching(/as of 7h ago, may be out of date\..* or to refresh it\.$/),
    'Working now (7):',
    ...['- W1', '- W2', '- W3', '- W4', '- W5', '- …and 2 more'],
    'Done in the last 2 days (1):',
    `- T-1 ${'x'.repeat(89)}…`,
    'Not started: 1.',
  ])
})

test.each([
  ['please push', '', true],
  ["don't push yet", '', false],
  ['wait before you commit', '', false],
  ['ok, go ahead', 'Shall I make this edit?', true],
  ['yes', 'Here are the changes.', false],
  ['good', 'Shall I push?', false],
  ['Pick up where you stopped and finish the work.', 'I will push next.', false],
])('%j after %j approves: %s', (message, content, expected) => {
  expect(nuvro2MessageAuthorizesWork(message, [{ role: 'assistant', content }])).toBe(expected)
})

test('the oldest stopped conversation is forgotten first', () => {
  const memory = createNuvro2BudgetStopMemory(2)
  for (const key of ['a', 'b', 'a', 'c']) memory.remember(key, { score_details: { turns_exhausted: true } })
  expect(['a', 'b', 'c'].filter(memory.stopped)).toEqual(['a', 'c'])
})

test('a long chat loses its oldest messages', () => {
  const chat = Array.from({ length: 25 }, (_, index) => ({
    role: 'user',
    content: `${index}`.padEnd(3000, '.'),
  }))
  const kept = normalizeNuvro2PreviousMessages([...chat, { role: 'system', content: 'x' }, null])
  expect(kept).toEqual(chat.slice(-16))
})

test('a contract grants only known levels to known services, and the first yes or no of the status counts', () => {
  const contextWith = (connectors: object[]) =>
    buildNuvro2ConnectionContext({
      integrationStatus: { google_docs: false, google_drive: { connected: true } },
      connectionCapabilityContract: { schema: 'nuvro.connection_capability_contract.v1', connectors },
    })
  const { connections } = contextWith([{ id: 'google_docs', authority: { get: 'read_only', wipe: 'root' } }])
  expect(connections.slice(2, 4)).toMatchObject([
    { id: 'google-drive', connected: true, authority: { share_file: 'approval_required' } },
    { id: 'google-docs', connected: false, actions: ['get'] },
  ])
  expect(contextWith([{ id: 'bank', authority: { pay: 'executable' } }])).toMatchObject({
    capability_contract_source: 'fallback',
    connections: { length: 11 },
  })
})
