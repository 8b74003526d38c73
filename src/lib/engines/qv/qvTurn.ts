/** One turn of `qv`: a process that prints chat events, one on each line. */
import { codeOf, messageOf } from '../../base/errors'
import { type Fields, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import type { EngineProgram, EnginePrograms } from '../engineProgram'
import { buildQvStreamArgs, type QvTurnOptions, qvLaunch } from './qvProgram'

const TIMEOUT_MS = 180_000
const LONGEST_COMPLAINT = 8000

/** The prompt is one argument, and the system limits those. */
const TOO_LONG = 'This message is too long for qv. Shorten it, or pick another model.'

export interface QvRun extends QvTurnOptions {
  qvBin: string
  cwd: string
  env: NodeJS.ProcessEnv
  timeoutMs?: number
  signal: AbortSignal
  onEvent: (event: Fields) => void
}

export type QvOutcome = { ok: true } | { ok: false; error: string; aborted?: true }

const STOPPED: QvOutcome = { ok: false, aborted: true, error: 'Turn aborted' }

/** Never rejects. A stop and the time limit answer at once, while the process is still being ended. */
export async function spawnQvStreamTurn(
  programs: Pick<EnginePrograms, 'start'>,
  run: QvRun,
): Promise<QvOutcome> {
  const { cwd, signal, timeoutMs = TIMEOUT_MS } = run
  const launch = await qvLaunch(run.qvBin)
  if (signal.aborted) return STOPPED

  let result: Fields | undefined
  let program: EngineProgram | undefined
  let timer: NodeJS.Timeout | undefined
  const cutOff = new Promise<QvOutcome>(resolve => {
    const error = `qv stream timed out after ${Math.round(timeoutMs / 1000)}s`
    timer = setTimeout(resolve, timeoutMs, { ok: false, error })
    signal.addEventListener('abort', () => resolve(STOPPED))
  })
  try {
    program = programs.start(launch.command, [...launch.args, ...buildQvStreamArgs(run)], {
      cwd,
      env: { ...run.env, ...launch.env },
      onMessage(event) {
        if (!isRecord(event)) return
        if (event.type === 'result') result = event
        run.onEvent(event)
      },
    })
    const { exit, complaint } = program
    return await Promise.race([cutOff, exit.then(code => outcomeOf(code, result, complaint()))])
  } catch (error) {
    return { ok: false, error: codeOf(error) === 'E2BIG' ? TOO_LONG : messageOf(error, 'qv turn failed') }
  } finally {
    clearTimeout(timer)
    if (program && !program.closed) program.destroy()
  }
}

/** What the tool says of its turn counts before its exit code. */
function outcomeOf(code: number | null, result: Fields | undefined, complaint: string): QvOutcome {
  if (result ? result.ok !== false : code === 0) return { ok: true }
  const error =
    textOf(result?.error) || complaint.slice(0, LONGEST_COMPLAINT) || `qv exited with code ${code}`
  return { ok: false, error }
}
