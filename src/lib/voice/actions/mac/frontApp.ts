/**
 * Asking the person's permission brings this application to the front, where it would get the keys and the questions
 * that were meant for another. So the one in front is noted before the question, and brought back before the action.
 */
import { APP_KIT, type Mac } from './runner'

const NOT_BACK = 'Could not return to the app you were in.'

export type FrontApp = ReturnType<typeof createFrontApp>

export function createFrontApp(mac: Mac, isOwnWindowFocused: () => boolean) {
  let previous = 0

  return {
    /** Never fails: the question is asked all the same. */
    async note(): Promise<void> {
      previous = 0
      if (!mac.isMac || isOwnWindowFocused()) return
      const lines = [APP_KIT, '$.NSWorkspace.sharedWorkspace.frontmostApplication.processIdentifier']
      previous = Number(await mac.javaScript(lines, '').catch(() => 0)) || 0
    },

    /** Fails when the application has gone: whichever is in front now was not meant. */
    async bringBack(): Promise<void> {
      const pid = previous
      previous = 0
      if (!pid) return
      await mac.javaScript(
        [
          APP_KIT,
          `const app = $.NSRunningApplication.runningApplicationWithProcessIdentifier(${pid})`,
          `if (app.isNil()) throw new Error('${NOT_BACK}')`,
          'app.activateWithOptions($.NSApplicationActivateIgnoringOtherApps)',
          'delay(0.2)',
        ],
        NOT_BACK,
      )
    },
  }
}
