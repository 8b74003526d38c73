import { expect, test, vi } from 'vitest'
import type { Message, Thread, ThreadSummary } from '../../types'
import { chatAttentionCount, chatBadgeCount, createChatAttention } from './chatAttention'

const asked = (id: string): Message => ({ id, role: 'user', createdAt: 1 })
const answered = (turnOutcome?: Message['turnOutcome']): Message => ({
  id: `a_${turnOutcome}`,
  role: 'assistant',
  createdAt: 1,
  turnOutcome,
})
const chat = (messages: Message[], more: Partial<Thread> = {}): Thread => ({
  id: 't1',
  projectId: 'p1',
  title: '',
  createdAt: 1,
  updatedAt: 1,
  messages,
  ...more,
})

test.each<[string, Thread, string[]]>([
  ['a question', chat([asked('q'), answered('needs_you')]), ['needs_you']],
  ['a failure, then a note', chat([answered('failed'), answered()]), ['failed']],
  ['a question that was answered', chat([answered('needs_you'), asked('q')]), []],
  ['a good answer after a failure', chat([answered('failed'), answered('done')]), []],
  ['a failure in an archived chat', chat([answered('failed')], { archivedAt: 5 }), []],
])('whether a chat waits for the person: %s', (_, thread, statuses) => {
  const attention = createChatAttention()
  attention.noteThread(thread)
  expect(attention.entries().map(([, status]) => status)).toEqual(statuses)
})

test('whoever counts the chats hears of every change, and of nothing else', () => {
  const attention = createChatAttention()
  const changed = vi.fn()
  attention.onChange(() => {
    throw new Error('a fault elsewhere')
  })
  const stop = attention.onChange(changed)
  const rows = [
    { id: 't1', lastTurn: 'failed' },
    { id: 't2', lastTurn: 'needs_you' },
    { id: 't3' },
  ] as ThreadSummary[]
  for (const list of [rows, rows.toReversed()]) attention.noteSummaries('p1', list)
  attention.noteThread(chat([answered('failed')]))
  expect(changed).toHaveBeenCalledTimes(1)
  attention.noteThread(chat([answered('done')]))
  expect(changed).toHaveBeenCalledTimes(2)
  expect(attention.entries()).toEqual([['t2', 'needs_you']])
  stop()
  attention.noteSummaries('p1', [])
  expect(changed).toHaveBeenCalledTimes(2)
})

test('a chat counts once, whatever it wants', () => {
  const done = (threadId?: string, read?: boolean) => ({ source: 'turn-done', action: { threadId }, read })
  const unreadRows = [done('t1'), done('t2'), done('t3', true), done(), { ...done('t4'), source: 'inbox' }]
  expect(chatBadgeCount({ attention: [['t1', 'failed']], unreadRows })).toBe(2)
  expect(chatBadgeCount({})).toBe(0)
  const statuses = { t1: 'done', t2: 'stopped', '': 'failed' }
  expect([chatAttentionCount(statuses), chatAttentionCount(new Map(Object.entries(statuses)))]).toEqual([
    1, 1,
  ])
})
