import { expect, test, vi } from 'vitest'
import { keptStorage } from '../../keptStorage'
import { changeSavedIdeas, readSavedIdeas } from './savedIdeas'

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

test('an idea outlasts a crash before the browser has written its storage, and stays behind newer ones', () => {
  const disk = new Map<string, string>()
  const open = (stored: Map<string, string>) =>
    vi.stubGlobal('localStorage', {
      getItem: (key: string) => stored.get(key) ?? null,
      setItem: stored.set.bind(stored),
    })
  const capture = (id: string) => changeSavedIdeas(keptStorage, ideas => [{ ...idea, id }, ...ideas])
  const ids = () => readSavedIdeas(keptStorage).map(({ id }) => id)
  open(disk)
  capture('a')
  open(new Map(disk))
  capture('b')
  open(disk)
  expect(ids()).toEqual(['b', 'a'])

  const elsewhere = { ...idea, id: 'c' }
  disk.set('tarquen:divo-redud:v1', JSON.stringify({ version: 1, ideas: [elsewhere] }))
  disk.set('tarquen:divo-redud:v1:written', '3')
  expect(ids()).toEqual(['c'])
  vi.unstubAllGlobals()
})
