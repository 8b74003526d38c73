/** A page hears nothing of a quit by itself, and what was typed in its last second isn't saved yet. */
import { setTimeout as pause } from 'node:timers/promises'
import { SAVE_OPEN_DOCUMENT } from '../../lib/docs/saveOpenDocument'

const PATIENCE_MS = 3000

export interface SaveBeforeQuitNeeds {
  pages: { executeJavaScript(code: string): Promise<unknown> }[]
  /** A document is rewritten in place, so a save that is cut off leaves half of it. */
  runningSavesEnded: () => Promise<unknown>
}

export function saveBeforeQuit({ pages, runningSavesEnded }: SaveBeforeQuitNeeds): Promise<unknown> {
  const saves = pages.map(page => page.executeJavaScript(`window.${SAVE_OPEN_DOCUMENT}?.()`))
  return Promise.race([
    Promise.allSettled(saves).then(runningSavesEnded),
    pause(PATIENCE_MS, undefined, { ref: false }),
  ])
}
