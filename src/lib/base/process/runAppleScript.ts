import type { Machine } from '../machine'
import type { RunProcessCapture } from './runProcessCapture'

export type AppleScriptResult = { ok: true; stdout: string; stderr: string } | { ok: false; error: string }

/** Never rejects. */
export type RunAppleScript = (lines: readonly string[], timeoutMs?: number) => Promise<AppleScriptResult>

/** JavaScript for Automation, for what AppleScript can't reach. Never rejects. */
export type RunJavaScript = (
  script: string,
  values: readonly string[],
  timeoutMs: number,
) => Promise<AppleScriptResult>

/** The script's `run` gets the values: nothing from outside ever becomes part of the script. */
export const javaScriptArguments = (script: string, values: readonly string[] = []): string[] => [
  '-l',
  'JavaScript',
  '-e',
  script,
  '--',
  ...values,
]

export const createAppleScriptRunner = (machine: Machine, run: RunProcessCapture): RunAppleScript => {
  const osascript = createOsascript(machine, run)
  return (lines, timeoutMs = 7000) =>
    osascript(
      lines.flatMap(line => ['-e', line]),
      timeoutMs,
    )
}

export const createJavaScriptRunner = (machine: Machine, run: RunProcessCapture): RunJavaScript => {
  const osascript = createOsascript(machine, run)
  return (script, values, timeoutMs) => osascript(javaScriptArguments(script, values), timeoutMs)
}

const createOsascript =
  (machine: Machine, run: RunProcessCapture) =>
  async (args: string[], timeoutMs: number): Promise<AppleScriptResult> => {
    if (machine.platform !== 'darwin') return { ok: false, error: 'This desktop action requires macOS.' }
    const limits = { timeoutMs, maxOutput: Number.POSITIVE_INFINITY }
    const ended = await run(machine.program('osascript'), args, limits).catch(() => undefined)
    if (ended?.ok) return { ok: true, stdout: ended.stdout.trim(), stderr: ended.stderr.trim() }
    if (ended?.timedOut) return { ok: false, error: 'Timed out.' }
    return { ok: false, error: ended?.stderr.trim() || 'AppleScript failed.' }
  }
