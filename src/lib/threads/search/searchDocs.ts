/** Finds words in chats. A term matches where a word begins: "lease" finds "leases", but not "release". */
import type { ChatSearchMatch } from '../../../types'
import { clampInteger } from '../../base/text/clampInteger'
import { flatten, type SearchDoc } from './searchDoc'
import { buildSnippet } from './snippet'
import { wordStartIndex } from './wordStart'

const DEFAULT_LIMIT = 20
const MOST_RESULTS = 50

export const queryTerms = (query: string): string[] => [
  ...new Set(flatten(query).toLowerCase().split(' ').filter(Boolean)),
]

/** The first chats in which one message, or the title, has all the terms. */
export function searchDocs(
  docs: Iterable<SearchDoc>,
  query: string,
  { limit }: { limit?: number } = {},
): ChatSearchMatch[] {
  const terms = queryTerms(query)
  const most = clampInteger(Number(limit) || DEFAULT_LIMIT, 1, MOST_RESULTS, DEFAULT_LIMIT)
  const hits: ChatSearchMatch[] = []
  for (const doc of docs) {
    const hit = hitIn(doc, terms)
    if (hit) hits.push(hit)
    if (hits.length === most) break
  }
  return hits
}

function hitIn(doc: SearchDoc, terms: readonly string[]): ChatSearchMatch | undefined {
  const { projectId, threadId, title, teamMember, archived, updatedAt } = doc
  if (!threadId || doc.memberArchived) return undefined
  const hasAll = ({ text }: { text: string }) => {
    const lower = text.toLowerCase()
    return terms.every(term => wordStartIndex(lower, term) >= 0)
  }
  const found = doc.messages.findLast(hasAll) ?? [{ role: 'title' as const, text: title }].find(hasAll)
  return (
    found && {
      projectId,
      threadId,
      title,
      ...(teamMember && { teamMember }),
      archived,
      updatedAt,
      role: found.role,
      ...buildSnippet(found.text, terms),
    }
  )
}
