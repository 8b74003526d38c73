/**
 * What only macOS can tell, asked through `osascript`. It answers for whoever started this application, as it does for
 * the helper, and needs no compiler.
 */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { ComputerUseStatus } from '../../types'
import { singleFlight } from '../base/async/singleFlight'
import { listOf, recordOf } from '../base/json/fields'
import { jsonOf } from '../base/json/json'
import type { Machine } from '../base/machine'
import { javaScriptArguments } from '../base/process/runAppleScript'
import type { ComputerUsePane } from '../security/privacyPanes'

export type Permissions = Pick<ComputerUseStatus, 'screenRecording' | 'accessibility'>

export type MacAccess = ReturnType<typeof createMacAccess>

const PATIENCE_MS = 10_000

/** A C function's truth may be the number 1. */
const READ_PERMISSIONS = `
ObjC.bindFunction('CGPreflightScreenCaptureAccess', ['bool', []])
JSON.stringify({
  screen: Boolean($.CGPreflightScreenCaptureAccess()),
  accessibility: Boolean($.AXIsProcessTrusted()),
})`

/** For a script: whether keys and clicks may be posted. If not, macOS asks the person. */
export const ASK_FOR_ACCESSIBILITY =
  "ObjC.bindFunction('AXIsProcessTrustedWithOptions', ['bool', ['id']]), " +
  '$.AXIsProcessTrustedWithOptions($({ AXTrustedCheckOptionPrompt: true }))'

const PROMPTS: Record<ComputerUsePane, string> = {
  screen: `
ObjC.bindFunction('CGRequestScreenCaptureAccess', ['bool', []])
$.CGRequestScreenCaptureAccess()`,
  accessibility: `\n${ASK_FOR_ACCESSIBILITY}`,
}

const FIND_WINDOWS = `
function run([title]) {
  const windows = ObjC.deepUnwrap(ObjC.castRefToObject($.CGWindowListCopyWindowInfo(0, 0)))
  const named = windows.filter(window => (window.kCGWindowName || '').endsWith(title))
  return JSON.stringify(named.map(window => window.kCGWindowNumber))
}`

export function createMacAccess(machine: Machine) {
  /** Undefined when there is no answer. */
  async function ask(script: string, ...values: string[]): Promise<unknown> {
    const args = javaScriptArguments(
      `ObjC.import('Cocoa')\nObjC.import('ApplicationServices')${script}`,
      values,
    )
    return promisify(execFile)(machine.program('osascript'), args, {
      timeout: PATIENCE_MS,
    }).then(
      ({ stdout }) => jsonOf(stdout),
      () => undefined,
    )
  }

  return {
    /** Read afresh, without a prompt. macOS says "denied" also of an application that has never asked. */
    computerUsePermissionStatus: singleFlight(async (): Promise<Permissions> => {
      if (machine.platform !== 'darwin') return { screenRecording: 'denied', accessibility: false }
      const { screen, accessibility } = recordOf(await ask(READ_PERMISSIONS))
      return {
        screenRecording: screen === undefined ? 'not-determined' : screen === true ? 'granted' : 'denied',
        accessibility: accessibility === true,
      }
    }),

    /** Asking is what puts the application into the list of that pane. */
    prompt: (pane: ComputerUsePane) => ask(PROMPTS[pane]),

    windowNumbersTitled: async (title: string) => listOf(await ask(FIND_WINDOWS, title)).map(Number),
  }
}
