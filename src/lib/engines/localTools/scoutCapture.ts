/**
 * Scouts: the product's command-line tool looks around in a project and answers questions of the cloud engine. Every end
 * of one is an answer, and nothing that it started outlives its time.
 */

import type { Readable } from 'node:stream'
import { spawnTied } from '../../base/process/tiedChild'
import { cutText } from '../../base/text/plainText'
import { isEntryScript } from '../../productCli/cliLocation'

/** How much of each output the engine gets. */
export const DISPATCH_SCOUT_STDOUT_MAX_CHARS = 12_000

/** One extra character shows a longer text. */
const LONGEST_CAPTURE = DISPATCH_SCOUT_STDOUT_MAX_CHARS + 1

export interface ScoutCapture {
  /** It exited with status 0, in time. */
  ok: boolean
  status: number | null
  signal: NodeJS.Signals | null
  timedOut: boolean
  /** Empty when it went well. */
  error: string
  stdout: string
  stdoutTruncated: boolean
  stderr: string
  stderrTruncated: boolean
  durationMs: number
}

interface CappedText {
  text: string
  truncated: boolean
}

export async function runDispatchScoutCapture(
  command: string,
  args: string[],
  { cwd, env, timeoutMs }: { cwd: string; env: NodeJS.ProcessEnv; timeoutMs: number },
): Promise<ScoutCapture> {
  const startedAt = performance.now()
  const outputs = { stdout: { text: '', truncated: false }, stderr: { text: '', truncated: false } }
  let timer: NodeJS.Timeout | undefined
  const end = await new Promise<Partial<ScoutCapture>>(resolve => {
    try {
      const { child: scout, end: endScout } = spawnTied(command, args, {
        cwd,
        env,
        graceMs: 0,
        stdio: ['ignore', 'pipe', 'pipe'],
      })
      capture(scout.stdout, outputs.stdout)
      capture(scout.stderr, outputs.stderr)
      timer = setTimeout(() => {
        void endScout()
        resolve({ signal: 'SIGKILL', timedOut: true, error: 'scout timed out; try search' })
      }, timeoutMs)
      scout.on('error', error => resolve({ error: error.message }))
      scout.on('close', (status, signal) => {
        const ok = status === 0
        const error = ok ? '' : `nuvro scout exited ${status ?? signal ?? 'without status'}`
        resolve({ ok, status, signal, error })
      })
    } catch (error) {
      resolve({ error: (error as Error).message })
    }
  })
  clearTimeout(timer)
  return {
    ok: false,
    status: null,
    signal: null,
    timedOut: false,
    error: '',
    stdout: outputs.stdout.text,
    stdoutTruncated: outputs.stdout.truncated,
    stderr: outputs.stderr.text,
    stderrTruncated: outputs.stderr.truncated,
    durationMs: Math.round(performance.now() - startedAt),
    ...end,
  }
}

function capture(stream: Readable | null, output: CappedText): void {
  stream?.setEncoding('utf8').on('data', (piece: string) => {
    const { text, truncated } = appendDispatchScoutOutput(output.text, piece, LONGEST_CAPTURE)
    output.text = text
    output.truncated ||= truncated
  })
}

/** As much of the piece as there is room for. */
export function appendDispatchScoutOutput(captured: string, piece: string, cap: number): CappedText {
  const room = Math.max(0, cap - captured.length)
  return { text: captured + piece.slice(0, room), truncated: room === 0 || piece.length > room }
}

/** An output as the engine gets it: no longer than `cap`, with a note where it was cut. */
export function capDispatchScoutText(
  text: string,
  cap = DISPATCH_SCOUT_STDOUT_MAX_CHARS,
  label = 'stdout',
  alreadyTruncated = false,
): CappedText {
  if (!alreadyTruncated && text.length <= cap) return { text, truncated: false }
  const note = `\n[${label} truncated to ${cap} chars]`
  return { text: cutText(text, Math.max(0, cap - note.length)) + note, truncated: true }
}

/** The command as a person would write it. */
export function dispatchScoutCommandLabel(program: string, args: readonly string[]): string {
  const words = args.map(arg => (/^[\w./:=@+-]+$/.test(arg) ? arg : JSON.stringify(arg)))
  return [...(isEntryScript(program) ? ['node'] : []), program, ...words].join(' ')
}
