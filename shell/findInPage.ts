/**
 * Searches a page. A view doesn't have the browser's search, so the page's own `find` selects a match, and the matches
 * are counted here.
 */
import type { ProtocolSession } from './browser/protocolPipe'
import { evaluate } from './evaluate'

export interface FindOptions {
  forward?: boolean
  /** If true, continues from the last match of the same text. */
  findNext?: boolean
}

export interface FoundInPage {
  matches: number
  /** The selected match, counted from 1. 0 if there is none. */
  activeMatchOrdinal: number
}

export async function findInPage(
  page: ProtocolSession,
  text: string,
  { forward = true, findNext = false }: FindOptions,
): Promise<FoundInPage> {
  return (await evaluate(
    page,
    `(${find})(${JSON.stringify(text)}, ${forward}, ${findNext})`,
    'find',
  )) as FoundInPage
}

// This script runs in the page.
const find = `(text, forward, findNext) => {
  const matches = (document.body?.innerText ?? '').toLowerCase().split(text.toLowerCase()).length - 1
  const goesOn = findNext && globalThis.last?.text === text
  if (!goesOn) getSelection().removeAllRanges()
  const before = goesOn ? last.ordinal : forward ? 0 : 1
  const found = matches > 0 && window.find(text, false, !forward, true)
  const ordinal = found ? ((before - 1 + (forward ? 1 : -1) + matches) % matches) + 1 : 0
  globalThis.last = { text, ordinal }
  return { matches: found ? matches : 0, activeMatchOrdinal: ordinal }
}`
