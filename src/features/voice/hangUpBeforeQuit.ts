/** A page hears nothing of a quit by itself, and a live session that nobody has ended goes on billing for minutes. */
import { within } from '../../lib/base/async/within'
import { HANG_UP } from '../../lib/voice/session/hangUp'

const PATIENCE_MS = 1000

export function hangUpBeforeQuit(pages: { executeJavaScript(code: string): Promise<unknown> }[]) {
  const hungUp = pages.map(page => page.executeJavaScript(`window.${HANG_UP}?.()`))
  return within(PATIENCE_MS, Promise.allSettled(hungUp))
}
