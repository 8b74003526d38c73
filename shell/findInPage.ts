/** Searching a page. A view has no search of the browser's, so the page's own `find` selects and the matches are counted. */
import type { ProtocolSession } from './browser/protocolPipe'
import { evaluate } from './evaluate'

export interface FindOptions {
  forward?: boolean
  /** Goes on from the last match of the same text. */
  findNext?: boolean
}

export interface FoundInPage {
  matches: number
  /** From 1; 0 without a match. */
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

// Runs in the page.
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
