/** The tool `dispatch_scout`: the product's command-line tool looks around in the project and answers up to four questions. */
import { resolve } from 'node:path'
import { within } from '../../base/async/within'
import { type Fields, hasText, listOf, trimmedTextOf } from '../../base/json/fields'
import type { AgentPathEnv } from '../../base/process/agentPathEnv'
import {
  DISPATCH_SCOUT_STDOUT_MAX_CHARS as CAP,
  capDispatchScoutText,
  dispatchScoutCommandLabel,
  runDispatchScoutCapture,
} from '../../engines/localTools/scoutCapture'
import type { NuvroCli } from '../../productCli/nuvroCli'

const DISPATCH_SCOUT_FAST_TIMEOUT_MS = 30_000
const DISPATCH_SCOUT_PROCESS_TIMEOUT_MS = 180_000
const MOST_QUESTIONS = 4

export interface DispatchScoutNeeds {
  nuvroCli: Pick<NuvroCli, 'nuvroCliBin' | 'nuvroCliLaunchAsync'>
  agentPathEnv: AgentPathEnv
}

/** What the backend gets. A refusal has nothing but its error. */
export type ScoutResult = { ok: boolean; error?: string } & Fields

const refusal = (error: string): ScoutResult => ({ ok: false, error })
const TIMED_OUT = refusal('scout timed out; try search')

export function createDispatchScout({ nuvroCli, agentPathEnv }: DispatchScoutNeeds) {
  async function scout(
    cwd: string,
    engine: string,
    questions: string[],
    budgetMs: number,
  ): Promise<ScoutResult> {
    const deadline = performance.now() + budgetMs
    const program = nuvroCli.nuvroCliBin()
    const args = [
      'scout',
      '--dir',
      cwd,
      '--engine',
      engine,
      '--timeout',
      String(budgetMs / 1000),
      ...questions,
    ]
    const launch = await nuvroCli.nuvroCliLaunchAsync(program, args, cwd)
    const timeoutMs = deadline - performance.now()
    // The time ran out while the tool was being found.
    if (timeoutMs <= 0) return TIMED_OUT
    const env = { ...agentPathEnv(), ...launch.env, NUVRO_SKIP_UPDATE_CHECK: '1', NODE_NO_WARNINGS: '1' }
    const run = await runDispatchScoutCapture(launch.command, launch.args, { cwd, env, timeoutMs })
    const stdout = capDispatchScoutText(run.stdout, CAP, 'stdout', run.stdoutTruncated)
    const stderr = capDispatchScoutText(run.stderr, CAP, 'stderr', run.stderrTruncated)
    return {
      ok: run.ok,
      command: dispatchScoutCommandLabel(program, args),
      cwd,
      engine,
      stdout: stdout.text,
      stderr: stderr.text,
      stdout_truncated: stdout.truncated,
      stderr_truncated: stderr.truncated,
      exit_code: run.status ?? 127,
      signal: run.signal,
      timed_out: run.timedOut,
      duration_ms: run.durationMs,
      ...(!run.ok && { error: run.error || stderr.text || stdout.text || 'dispatch_scout failed' }),
    }
  }

  return async function runNuvro2DispatchScout(
    workDir: string,
    args: Fields,
    { model = '' }: { model?: string } = {},
  ): Promise<ScoutResult> {
    const questions = listOf(args.questions)
    const engine = trimmedTextOf(args.engine).toLowerCase() || 'haiku'
    if (!workDir.trim()) return refusal('scouts need a workspace folder')
    if (questions.length === 0 || questions.length > MOST_QUESTIONS || !questions.every(hasText))
      return refusal('dispatch_scout needs 1-4 non-empty question strings')
    // The model writes the questions, and the tool would take such a one for an option: another `--dir`, say.
    if (questions.some(question => question.startsWith('-')))
      return refusal('dispatch_scout questions must not begin with "-"')
    if (engine !== 'haiku' && engine !== 'fast') return refusal('dispatch_scout engine must be haiku or fast')

    const isFast = /^(?:nuvro:|nuvro2-)fast$/i.test(model)
    const budgetMs = isFast ? DISPATCH_SCOUT_FAST_TIMEOUT_MS : DISPATCH_SCOUT_PROCESS_TIMEOUT_MS
    return (await within(budgetMs, scout(resolve(workDir.trim()), engine, questions, budgetMs))) ?? TIMED_OUT
  }
}
