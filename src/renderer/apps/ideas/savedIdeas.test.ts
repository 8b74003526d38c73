import { expect, test, vi } from 'vitest'
import { changeSavedIdeas } from './savedIdeas'

const idea = { id: 'a', title: 'Sow', notes: '', archived: false, createdAt: 1 }

test.each([
  { version: 2, ideas: [] },
  { version: 1, ideas: [idea, idea] },
  { version: 1, ideas: [{ ...idea, title: ' ' }] },
  { version: 1, ideas: [{ ...idea, archived: 'no' }] },
  { version: 1, ideas: [{ ...idea, createdAt: null }] },
])('%j is never written over', stored => {
  const storage = { getItem: () => JSON.stringify(stored), setItem: vi.fn() }
  expect(() => changeSavedIdeas(storage, () => [idea])).toThrow('has been kept')
  expect(storage.setItem).not.toHaveBeenCalled()
})
