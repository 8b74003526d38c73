/** Finds words in chats. A term matches where a word begins: "lease" finds "leases", but not "release". */
import type { ChatSearchMatch } from '../../../types'
import { clampInteger } from '../../base/text/clampInteger'
import { forEachInSteps } from '../inSteps'
import { flatten, type SearchDoc } from './searchDoc'
import { buildSnippet } from './snippet'
import { wordStartIndex } from './wordStart'

const DEFAULT_LIMIT = 20
const MOST_RESULTS = 50

export const queryTerms = (query: string): string[] => [
  ...new Set(flatten(query).toLowerCase().split(' ').filter(Boolean)),
]

/** The newest chats in which one message, or the title, has all the terms. */
export async function searchDocs(
  docs: readonly SearchDoc[],
  query: string,
  { limit }: { limit?: number } = {},
): Promise<ChatSearchMatch[]> {
  const terms = queryTerms(query)
  const hasAll = (lower: string) => terms.every(term => wordStartIndex(lower, term) >= 0)
  const hits: { doc: SearchDoc; role: ChatSearchMatch['role']; text: string }[] = []
  await forEachInSteps(docs, doc => {
    if (!doc.threadId || doc.memberArchived) return
    const message = doc.messages.findLast(({ lower }) => hasAll(lower))
    if (message) hits.push({ doc, role: message.role, text: message.text })
    else if (hasAll(doc.titleLower)) hits.push({ doc, role: 'title', text: doc.title })
  })
  return hits
    .sort((one, other) => other.doc.updatedAt - one.doc.updatedAt)
    .slice(0, clampInteger(Number(limit) || DEFAULT_LIMIT, 1, MOST_RESULTS, DEFAULT_LIMIT))
    .map(({ doc: { projectId, threadId, title, teamMember, archived, updatedAt }, role, text }) => ({
      projectId,
      threadId,
      title,
      ...(teamMember && { teamMember }),
      archived,
      updatedAt,
      role,
      ...buildSnippet(text, terms),
    }))
}
