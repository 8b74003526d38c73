import type { DocumentSession } from './documentSession'

/**
 * Hands over what was typed in the last second before a page goes. Every editor of documents calls this; the answer
 * ends it.
 */
export function saveBeforeTheEnd(session: () => DocumentSession | undefined): () => void {
  const handOver = () => session()?.handOver()
  window.addEventListener('pagehide', handOver)
  return () => window.removeEventListener('pagehide', handOver)
}
