import { beforeEach, expect, test, vi } from 'vitest'
import { emptyDraft } from './draftStore'
import { ideaDraftKey, ideaDrafts, memberIdeaDrafts, subscribeIdeaDraft, writeIdeaDraft } from './ideaDrafts'

let stored: Record<string, string>
let isFull: boolean

beforeEach(() => {
  stored = {}
  isFull = false
  const operations = {
    getItem: (key: string) => stored[key] ?? null,
    setItem(key: string, value: string) {
      if (isFull) throw new Error('full')
      stored[key] = value
    },
    removeItem(key: string) {
      delete stored[key]
    },
  }
  // The keys of a page's storage are those of an object.
  const keys = {
    ownKeys: () => Object.keys(stored),
    getOwnPropertyDescriptor: () => ({ enumerable: true, configurable: true }),
  }
  vi.stubGlobal('localStorage', new Proxy(operations, keys))
})

test("a draft in a member's chat is listed until it is emptied", () => {
  const key = ideaDraftKey('p/1', 'x', 'mia', 't_member_1')
  const told = vi.fn()
  const stop = subscribeIdeaDraft('list', told)
  writeIdeaDraft(key, { text: 'An idea', attachments: [] }, 100_000)
  writeIdeaDraft(key, { text: 'An idea!', attachments: [] }, 159_999)
  expect(told).toHaveBeenCalledTimes(1)
  const listed = [{ memberSlug: 'mia', threadId: 't_member_1', updatedAt: 100_000 }]
  expect(memberIdeaDrafts('p/1', 'x')).toEqual(listed)
  expect(ideaDrafts.read(key)).toEqual({ text: 'An idea!', attachments: [] })
  writeIdeaDraft(key, emptyDraft)
  expect([stored, told.mock.calls.length, memberIdeaDrafts('p/1', 'x')]).toEqual([{}, 2, []])
  stop()
})

test('other chats keep no such draft', () => {
  expect(ideaDraftKey('p', 'x', 'mia', 't_1')).toBe('')
  writeIdeaDraft('', { text: 'Nowhere', attachments: [] })
  expect(stored).toEqual({})
})

test('a draft outlives a full storage as long as the window does', () => {
  const key = ideaDraftKey('p', 'x', 'bo', 't_member_2')
  isFull = true
  writeIdeaDraft(key, { text: 'Kept', attachments: [] })
  expect([ideaDrafts.read(key).text, stored[key]]).toEqual(['Kept', undefined])
  expect(memberIdeaDrafts('p', 'x')).toHaveLength(1)
  isFull = false
  writeIdeaDraft(key, { text: 'Stored', attachments: [] })
  expect(stored[key]).toContain('Stored')
})
