/** Reports when a page stops responding, and when it responds again. */
import type { ProtocolSession } from './browser/protocolPipe'

const ASK_EVERY_MS = 5000
const PATIENCE_MS = 5000

/** Returns a function that ends the watch. */
export function watchResponsiveness(
  page: ProtocolSession,
  changed: (responsive: boolean) => void,
): () => void {
  let asking = false
  let responsive = true
  /** True while the page waits for the person's answer: meanwhile it doesn't respond to us. */
  let waitsForPerson = false
  const begins = () => {
    waitsForPerson = true
  }
  const ends = () => {
    waitsForPerson = false
  }
  page.on('Page.javascriptDialogOpening', begins)
  page.on('Page.javascriptDialogClosed', ends)
  // Until the person has signed in, the page doesn't respond either.
  page.on('Fetch.authRequired', begins)
  page.on('Page.frameStoppedLoading', ends)

  const timer = setInterval(async () => {
    if (asking) return
    asking = true
    const tooLong = setTimeout(() => {
      if (waitsForPerson) return
      responsive = false
      changed(false)
    }, PATIENCE_MS)
    const answer = await page.send('Runtime.evaluate', { expression: '0' }).catch(() => undefined)
    clearTimeout(tooLong)
    asking = false
    // The browser cancels our question if the page crashes or loads another address, even while it still hangs.
    if (!answer) return
    if (!responsive) changed(true)
    responsive = true
  }, ASK_EVERY_MS)

  return () => clearInterval(timer)
}
