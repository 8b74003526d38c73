import { expect, test } from 'vitest'
import { madeInOrder } from './madeInOrder'

test('an entry that is read too early, or that has failed, is named', () => {
  const { entries, make } = madeInOrder<{ chat: number; docs: number; feed: number }>([
    'chat',
    'docs',
    'feed',
  ])
  make('chat', () => 1)
  expect(() => make('docs', () => entries.chat + entries.feed)).toThrow('"feed" is read before it is made')
  make('feed', () => entries.chat + 1)
  expect(entries.feed).toBe(2)
  expect(() => entries.docs).toThrow('"docs" could not be made')
})
