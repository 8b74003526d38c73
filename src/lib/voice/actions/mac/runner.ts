/** The short-lived programs in which every action on the Mac ends. None runs in a shell, and each failure is a refusal. */
import { messageOf } from '../../../base/errors'
import type { Fields } from '../../../base/json/fields'
import type { Machine } from '../../../base/machine'
import { createAppleScriptRunner, javaScriptArguments } from '../../../base/process/runAppleScript'
import type { RunProcessCapture } from '../../../base/process/runProcessCapture'
import { scriptRefusal } from '../../../security/scriptRefusal'
import { fail } from '../outcome'
import { isShortcut, LACKS_LATIN_LETTERS, pressedByPlace } from './keyPlaces'

const MOST_OUTPUT = 2_000_000

export const APP_KIT = "ObjC.import('AppKit')"

export type Mac = ReturnType<typeof createMac>

export function createMac(machine: Machine, runProcessCapture: RunProcessCapture) {
  const isMac = machine.platform === 'darwin'
  const capture: RunProcessCapture = (command, args, options) =>
    runProcessCapture(command, args, { ...options, maxOutput: MOST_OUTPUT })
  const runAppleScript = createAppleScriptRunner(machine, capture)

  /** Returns the program's output. `otherwise` is the error text for a program that fails without one. */
  async function runQuickProcess(program: string, args: string[], otherwise: string, timeoutMs = 5000) {
    const ended = await capture(machine.program(program), args, { timeoutMs }).catch(error =>
      fail(messageOf(error)),
    )
    if (!ended.ok)
      fail(ended.timedOut ? 'Timed out.' : ended.error || scriptRefusal(ended.stderr) || otherwise)
    return ended.stdout.trim()
  }

  /**
   * JavaScript for Automation, for what AppleScript can't reach. Its `run` gets the values; nothing but numbers is ever
   * put into the script itself.
   */
  const javaScript = (lines: readonly string[], otherwise: string, ...values: string[]): Promise<string> =>
    runQuickProcess('osascript', javaScriptArguments(lines.join('\n'), values), otherwise, 7000)

  const lacksLatinLetters = () =>
    javaScript([LACKS_LATIN_LETTERS], '').then(
      answer => answer === 'true',
      () => false,
    )

  return {
    isMac,
    runQuickProcess,
    javaScript,

    require(refusal: string): void {
      if (!isMac) fail(refusal)
    },

    /** Returns the script's result. Outside text gets into a line only through `quoted`. */
    async script(lines: readonly string[], timeoutMs?: number, factsOfFailure?: Fields): Promise<string> {
      const goesByPlace = lines.some(isShortcut) && (await lacksLatinLetters())
      const ended = await runAppleScript(goesByPlace ? lines.map(pressedByPlace) : lines, timeoutMs)
      return ended.ok ? ended.stdout : fail(scriptRefusal(ended.error), factsOfFailure)
    },
  }
}
