import type { Thread } from '../../src/types'

/** The chat as of this save: each save has another length, so a missing part shows. */
export const savedChat = (id: string, save: number): Thread => ({
  id,
  projectId: 'p1',
  title: `Save ${save}`,
  createdAt: 1,
  updatedAt: save,
  messages: Array.from({ length: 1 + ((save * 37) % 100) }, (_, index) => ({
    id: `m${index}`,
    role: 'user',
    text: `${save} `.repeat(200),
    createdAt: save,
  })),
})
