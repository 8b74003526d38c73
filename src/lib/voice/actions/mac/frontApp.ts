/**
 * Asking the person's permission brings this application to the front, where it would get the keys and the questions
 * that were meant for another. So the one in front is noted before the question, and brought back before the action.
 */
import { fail } from '../outcome'
import { systemEvents } from './appleScript'
import { APP_KIT, type Mac } from './runner'

/** The first time, macOS asks the person whether System Events may be used, and the script waits for the answer. */
const PATIENCE_MS = 30_000
const NOT_BACK = 'Could not return to the app you were in.'

export type FrontApp = ReturnType<typeof createFrontApp>

export function createFrontApp(mac: Mac, isOwnWindowFocused: () => boolean) {
  let previous = 0

  return {
    /** Never fails, as the question is asked anyway. */
    async note(): Promise<void> {
      previous = 0
      if (!mac.isMac || isOwnWindowFocused()) return
      const lines = [APP_KIT, '$.NSWorkspace.sharedWorkspace.frontmostApplication.processIdentifier']
      previous = Number(await mac.javaScript(lines, '').catch(() => 0)) || 0
    },

    /**
     * Fails when the application has gone or doesn't come: whichever is in front now was not meant. System Events can
     * insist, while macOS takes the application's own `activate` for a mere wish.
     */
    async bringBack(): Promise<void> {
      const pid = previous
      previous = 0
      if (!pid) return
      // A variable would hold the process by its name, which isn't unique.
      const wanted = `(first application process whose unix id is ${pid})`
      const script = systemEvents(
        `if not (exists ${wanted}) then return "gone"`,
        'repeat 15 times',
        `set frontmost of ${wanted} to true`,
        'delay 0.1',
        `if frontmost of ${wanted} then return "back"`,
        'end repeat',
      )
      if ((await mac.script(script, PATIENCE_MS)) !== 'back') fail(NOT_BACK)
    },
  }
}
