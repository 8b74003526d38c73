import type { Thread } from '../../../types'

/** What can be found of a chat. */
export interface SearchDoc {
  projectId: string
  threadId: string
  title: string
  updatedAt: number
  archived: boolean
  memberArchived: boolean
  teamMember: string
  messages: { role: 'user' | 'assistant'; text: string }[]
}

export function docFromThread(thread: Thread, projectFolder: string): SearchDoc {
  return {
    projectId: thread.projectId || projectFolder,
    threadId: String(thread.id ?? ''),
    title: flatten(thread.title),
    updatedAt: Number(thread.updatedAt) || 0,
    archived: Boolean(thread.archivedAt),
    memberArchived: 'memberArchiveId' in thread && Boolean(thread.memberArchiveId),
    teamMember: flatten(thread.nuvroContext?.teamMember),
    // Files are edited by hand too: a message may be anything.
    messages: thread.messages.filter(Boolean).flatMap(({ id, role, text: written }) => {
      const text = flatten(written)
      const isSaid = (role === 'user' || role === 'assistant') && id !== 'welcome' && text !== ''
      return isSaid ? { role, text } : []
    }),
  }
}

/** On one line. Single spaces, which are nearly all, aren't touched. */
export const flatten = (text: unknown): string =>
  typeof text === 'string' ? text.replace(/\s{2,}|[^\S ]/g, ' ').trim() : ''
