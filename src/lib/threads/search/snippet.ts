import type { ChatSearchMatch } from '../../../types'
import { excerpt } from '../../base/text/plainText'
import { wordStartIndex } from './wordStart'

const LENGTH = 140
const CONTEXT_BEFORE = 40

type Snippet = Pick<ChatSearchMatch, 'snippet' | 'highlights'>

/** The whole words around the first hit, and where the terms stand in them. */
export function buildSnippet(text: string, terms: readonly string[]): Snippet {
  const lower = text.toLowerCase()
  const hits = terms.map(term => wordStartIndex(lower, term)).filter(at => at >= 0)
  const first = hits.length > 0 ? Math.min(...hits) : 0
  let end = Math.min(text.length, Math.max(0, first - CONTEXT_BEFORE) + LENGTH)
  let start = Math.max(0, end - LENGTH)
  const spaceAfterStart = text.indexOf(' ', start)
  if (start > 0 && spaceAfterStart >= 0 && spaceAfterStart < first) start = spaceAfterStart + 1
  const spaceBeforeEnd = text.lastIndexOf(' ', end)
  if (end < text.length && spaceBeforeEnd > first) end = spaceBeforeEnd
  const snippet = excerpt(text, start, end)
  return { snippet, highlights: highlightsIn(snippet.toLowerCase(), terms) }
}

function highlightsIn(lower: string, terms: readonly string[]): Snippet['highlights'] {
  const ranges: Snippet['highlights'] = []
  for (const term of terms)
    for (let at = wordStartIndex(lower, term); at >= 0; at = wordStartIndex(lower, term, at + term.length))
      ranges.push([at, at + term.length])

  const merged: Snippet['highlights'] = []
  for (const range of ranges.sort(([one], [other]) => one - other)) {
    const last = merged.at(-1)
    if (last && range[0] <= last[1]) last[1] = Math.max(last[1], range[1])
    else merged.push(range)
  }
  return merged
}
