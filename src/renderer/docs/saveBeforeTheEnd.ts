/** What was typed in the last second before a page goes, or the application quits, isn't saved yet. */
import { SAVE_OPEN_DOCUMENT } from '../../lib/docs/saveOpenDocument'
import type { DocumentSession } from './documentSession'

type ShownSession = () => DocumentSession | undefined

const editors = new Set<ShownSession>()

/** For each place that edits a document, until the function that it answers is called. */
export function saveBeforeTheEnd(session: ShownSession): () => void {
  const handOver = () => session()?.handOver()
  editors.add(session)
  window.addEventListener('pagehide', handOver)
  Object.assign(window, {
    [SAVE_OPEN_DOCUMENT]: () => Promise.all([...editors].map(shown => shown()?.secure())),
  })
  return () => {
    editors.delete(session)
    window.removeEventListener('pagehide', handOver)
  }
}
