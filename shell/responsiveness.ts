/** Notices when a page stops answering, and when it answers again. */
import type { ProtocolSession } from './browser/protocolPipe'

const ASK_EVERY_MS = 5000
const PATIENCE_MS = 5000

/** Answers what ends the watch. */
export function watchResponsiveness(
  page: ProtocolSession,
  changed: (responsive: boolean) => void,
): () => void {
  let asking = false
  let responsive = true

  const timer = setInterval(async () => {
    if (asking) return
    asking = true
    const tooLong = setTimeout(() => {
      responsive = false
      changed(false)
    }, PATIENCE_MS)
    // A page that has crashed or gone is no hanging page.
    await page.send('Runtime.evaluate', { expression: '0' }).catch(() => {})
    clearTimeout(tooLong)
    asking = false
    if (!responsive) changed(true)
    responsive = true
  }, ASK_EVERY_MS)

  return () => clearInterval(timer)
}
