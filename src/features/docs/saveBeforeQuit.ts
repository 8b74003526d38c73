/** A page hears nothing of a quit by itself, and what was typed in its last second isn't saved yet. */
import { within } from '../../lib/base/async/within'
import { SAVE_OPEN_DOCUMENT } from '../../lib/docs/saveOpenDocument'

const PAGE_PATIENCE_MS = 1000
const DISK_PATIENCE_MS = 3000

export interface SaveBeforeQuitNeeds {
  pages: { executeJavaScript(code: string): Promise<unknown> }[]
  /** A document is rewritten in place, so a save that is cut off leaves half of it. */
  runningSavesEnded: () => Promise<unknown>
}

export async function saveBeforeQuit({ pages, runningSavesEnded }: SaveBeforeQuitNeeds): Promise<void> {
  const saves = pages.map(page => page.executeJavaScript(`window.${SAVE_OPEN_DOCUMENT}?.()`))
  // A page that hangs has handed its text over, and is not waited for long.
  await within(PAGE_PATIENCE_MS, Promise.allSettled(saves))
  await within(DISK_PATIENCE_MS, runningSavesEnded())
}
