import { expect, test } from 'vitest'
import type { Message, NativeProblemRun, RoomMessageMeta, Thread } from '../../types'
import { mergeAmbientCardMessages, preferredStoredMessage, upsertMessageIntoThread } from './mergeMessages'

const said = (id: string): Message => ({ id, role: 'user', text: id, createdAt: 1 })
const answered = (id: string, meta: RoomMessageMeta = { kind: 'ambient_answer' }): Message => ({
  id,
  role: 'assistant',
  createdAt: 1,
  meta,
})
const chat = (...messages: Message[]): Thread => ({
  id: 't1',
  projectId: 'p1',
  title: 'Chat',
  createdAt: 1,
  updatedAt: 1,
  messages,
})
const idsOf = (thread: Thread | null) => thread?.messages.map(message => message.id)

test.each([
  ['between its old neighbours', [said('a'), answered('x'), answered('y'), said('b')], ['a', 'b'], 'a x y b'],
  ['at the end when none is left', [said('a'), answered('x'), said('b')], ['c'], 'c x'],
  ['and nothing that the window removed', [said('a'), said('b'), answered('x')], ['a', 'c'], 'a c x'],
  ['unless the chat was cleared', [said('a'), answered('x')], [], ''],
])('a message that a window never saw comes back %s', (_, stored, sent, saved) => {
  const merged = mergeAmbientCardMessages(chat(...stored), chat(...sent.map(said)))
  expect(idsOf(merged)?.join(' ')).toBe(saved)
})

test('a save that replaces the messages is written as sent, without its mark', () => {
  const merged = mergeAmbientCardMessages(chat(said('a'), answered('x')), {
    ...chat(said('b')),
    resetMessages: true,
  })
  expect(merged).toEqual(chat(said('b')))
})

const fix = (stage: NativeProblemRun['stage'], updatedAt = '2026-01-01T10:00:00Z', runId = 'r1') =>
  answered('x', { nativeProblemRun: { runId, stage, updatedAt } })
const run = (seq: number, final = false) =>
  answered('x', { final, memberRun: { owner: 'main', slug: 'ada', seq } })

test.each([
  ['a fix that has ended', fix('merged'), fix('building', '2026-01-01T11:00:00Z'), 'stored'],
  ['a stage back at the same time', fix('verifying'), fix('reviewing'), 'stored'],
  ['an end at the same time', fix('verifying'), fix('blocked'), 'incoming'],
  ['older news', fix('building'), fix('reviewing', '2026-01-01T09:00:00Z'), 'stored'],
  ['another fix', fix('merged'), fix('queued', '2026-01-01T09:00:00Z', 'r2'), 'incoming'],
  ['an echoed run card', run(7), run(7), 'stored'],
  ['a later run card', run(7), run(8), 'incoming'],
  ['the last word of a run', run(5, true), run(9), 'stored'],
  ['a plain message over a run card', run(1), said('x'), 'stored'],
])('of two copies the newer one is kept: %s', (_, stored, incoming, kept) => {
  expect(preferredStoredMessage(stored, incoming)).toBe(kept === 'stored' ? stored : incoming)
})

test('a goal that is complete stays so in the copy of a window that has not heard', () => {
  const goal = { threadId: 'c1', objective: 'Ship', createdAt: 5 }
  const stored = { ...answered('x'), codexGoal: { ...goal, status: 'complete' } }
  const incoming = { ...said('x'), ...answered('x'), text: 'new', codexGoal: { ...goal, status: 'active' } }
  expect(preferredStoredMessage(stored, incoming)).toMatchObject({
    text: 'new',
    codexGoal: { status: 'complete' },
  })
})

test('a single message finds its chat, makes it, or takes its own place in it', () => {
  const write = { projectId: 'p1', threadId: 't1', nowMs: 9 }
  const made = upsertMessageIntoThread(null, { ...write, message: fix('building') })
  expect(made).toMatchObject({ id: 't1', title: 'New chat', createdAt: 9, updatedAt: 9 })
  const later = upsertMessageIntoThread(chat(said('a'), fix('merged'), said('b')), {
    ...write,
    message: fix('building'),
  })
  expect(later).toEqual({ ...chat(said('a'), fix('merged'), said('b')), updatedAt: 9 })
  expect(upsertMessageIntoThread(null, { ...write, message: { ...said(''), id: '' } })).toBeNull()
})
