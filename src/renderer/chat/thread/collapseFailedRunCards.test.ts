import { expect, test } from 'vitest'
import type { MemberWorkCard, Message } from '../../../types'
import { collapseFailedRunCards } from './collapseFailedRunCards'

const BARE = 'Failed: exited 1. Nothing changed.'

const failed = (id: string, text: string, slug = 'ann'): Message => ({
  id,
  role: 'assistant',
  text,
  createdAt: 1,
  statusLabel: 'failed',
  meta: {
    kind: 'member_stream',
    final: true,
    memberRun: { owner: 'main', slug, seq: 1, status: 'failed' },
    memberWorkCard: { slug, status: 'failed', result: text } as MemberWorkCard,
  },
})
const question: Message = { id: 'q', role: 'user', text: 'Again', createdAt: 1 }

test('a failure that repeats is one card with a count', () => {
  const cards = collapseFailedRunCards([failed('1', BARE), failed('2', BARE), failed('3', BARE)])
  const text = 'The engine stopped before reporting a result.'
  expect(cards).toMatchObject([
    { id: '3', text, statusLabel: '3 failed attempts', meta: { memberWorkCard: { result: text } } },
  ])
})

test('other failures, other members and what lies between keep cards apart', () => {
  const messages = [
    failed('1', 'No model'),
    question,
    failed('2', 'No model'),
    failed('3', 'No model', 'bob'),
    failed('4', 'No key', 'bob'),
  ]
  const cards = collapseFailedRunCards(messages)
  expect(cards).toEqual(messages)
  expect(cards[0]).toBe(messages[0])
})
