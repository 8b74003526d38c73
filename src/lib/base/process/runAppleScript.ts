import type { Machine } from '../machine'
import type { RunProcessCapture } from './runProcessCapture'

export type AppleScriptResult = { ok: true; stdout: string; stderr: string } | { ok: false; error: string }

/** Never rejects. */
export type RunAppleScript = (lines: readonly string[], timeoutMs?: number) => Promise<AppleScriptResult>

export function createAppleScriptRunner(machine: Machine, run: RunProcessCapture): RunAppleScript {
  return async (lines, timeoutMs = 7000) => {
    if (machine.platform !== 'darwin') return { ok: false, error: 'This desktop action requires macOS.' }
    const args = lines.flatMap(line => ['-e', line])
    const limits = { timeoutMs, maxOutput: Number.POSITIVE_INFINITY }
    const ended = await run(machine.program('osascript'), args, limits).catch(() => undefined)
    if (ended?.ok) return { ok: true, stdout: ended.stdout.trim(), stderr: ended.stderr.trim() }
    if (ended?.timedOut) return { ok: false, error: 'Timed out.' }
    return { ok: false, error: ended?.stderr.trim() || 'AppleScript failed.' }
  }
}
