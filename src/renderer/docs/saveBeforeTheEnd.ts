import type { DocumentSession } from './documentSession'

/**
 * What was typed in the last second before a page goes isn't saved yet. For each place that edits a document, until the
 * function that it answers is called.
 */
export function saveBeforeTheEnd(session: () => DocumentSession | undefined): () => void {
  const handOver = () => session()?.handOver()
  window.addEventListener('pagehide', handOver)
  return () => window.removeEventListener('pagehide', handOver)
}
