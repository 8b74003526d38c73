import { expect, test } from 'vitest'
import type { Message } from '../../types'
import { mergeCopies } from './mergeCopies'

/** "a1" is the message a with the text 1. The same word is the same object. */
const known = new Map<string, Message>()
const says = (words: string) =>
  words
    .split(' ')
    .filter(Boolean)
    .map(word => {
      const message = known.get(word) ?? { id: word[0]!, role: 'user' as const, text: word, createdAt: 0 }
      known.set(word, message)
      return message
    })

test.each([
  ['both added', 'a1', 'a1 b1', 'a1 c1', 'a1 b1 c1'],
  ['the disk has a longer reply', 'a1 b1', 'a1 b1', 'a1 b2', 'a1 b2'],
  ['changed here', 'a1 b1', 'a1 b2', 'a1 b1 c1', 'a1 b2 c1'],
  ['removed here', 'a1 b1', 'a1', 'a1 b1 c1', 'a1 c1'],
  ['moved to an archive', 'a1 b1 c1', 'a1 b1 c1 d1', 'c1', 'c1 d1'],
  ['emptied there', 'a1 b1', 'a1 b1', '', ''],
  ['never read', '', 'a1', 'b1', 'a1 b1'],
])('%s', (_, base, ours, theirs, merged) => {
  expect(
    mergeCopies(says(base), says(ours), says(theirs))
      .map(({ text }) => text)
      .join(' '),
  ).toBe(merged)
})

test('of a message that changed on both sides, each side keeps its fields, and an ended reply stays ended', () => {
  const asked: Message = { id: 'a', role: 'assistant', text: 'Half', createdAt: 0, pending: true }
  const picture = { status: 'done' } as const
  const merge = (base: Message, ours: Message, theirs: Message) => mergeCopies([base], [ours], [theirs])[0]
  const ended = { ...asked, text: 'Whole', pending: false }
  expect(merge(ended, { ...ended, visualSummary: picture }, { ...ended, text: 'Edited' })).toEqual({
    ...ended,
    text: 'Edited',
    visualSummary: picture,
  })
  expect(merge(asked, { ...asked, visualSummary: picture }, ended)).toBe(ended)
  expect(merge(asked, ended, asked)).toBe(ended)
})
