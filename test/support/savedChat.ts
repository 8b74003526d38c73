import type { Thread } from '../../src/types'

/** The chat as its save with this number leaves it: each is of another length, and nothing of it can be missing. */
export const savedChat = (id: string, save: number): Thread => ({
  id,
  projectId: 'p1',
  title: `Save ${save}`,
  createdAt: 1,
  updatedAt: save,
  messages: Array.from({ length: 1 + ((save * 37) % 100) }, (_, place) => ({
    id: `m${place}`,
    role: 'user',
    text: `${save} `.repeat(200),
    createdAt: save,
  })),
})
