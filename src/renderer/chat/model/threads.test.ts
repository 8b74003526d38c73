import { expect, test } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { ThreadSummary } from '../../../types'
import { emptyChatState } from './chatState'
import { createThreads, type ThreadsNeeds } from './threads'

const rows = (...ids: string[]): ThreadSummary[] =>
  ids.map(id => ({ id, projectId: 'p', title: id, createdAt: 1, updatedAt: 1 }))

test('the latest chats are shown while the whole list is on its way, and never in its place', async () => {
  const state = createStore(() => emptyChatState)
  const shown: string[] = []
  state.subscribe(({ threadsByProject }) => shown.push(threadsByProject.p!.map(({ id }) => id).join()))
  const bridge = {
    listThreads: async () => rows('a'),
    listThreadChanges: async () => ({ listId: 1, rows: rows('a', 'b'), isComplete: true }),
  }
  const { loadThreads } = createThreads({ state, bridge } as unknown as ThreadsNeeds)
  await loadThreads('p')
  await loadThreads('p')
  expect(shown).toEqual(['a', 'a,b', 'a,b'])
})
