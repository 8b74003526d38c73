/**
 * One question to Claude Code outside of a chat. It answers in the account that the person has chosen, without any
 * settings of the folder in which it works.
 */
import { tmpdir } from 'node:os'
import { finiteNumber, textOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import type { ProcessCapture, RunProcessCapture } from '../../base/process/runProcessCapture'
import type { EngineForOneRun } from '../engines'
import { ONE_RECORD, withMessage } from './claudeArguments'
import { OWN_SETTINGS_ONLY } from './foreignFolder'

const LONGEST_OUTPUT = 120_000

export interface ClaudeQuestion {
  prompt: string
  /** Claude's usual one when left out. */
  model?: string
  /** Its tools, and what they may do without being asked. */
  options: string[]
  budgetUsd: string
  /** Outside of every project when left out. */
  cwd?: string
  timeoutMs: number
  forceKillAfterMs?: number
}

/** `error` is also set where Claude ran and gave no answer. */
export interface ClaudeAnswer extends Omit<ProcessCapture, 'stdout'> {
  text: string
  /** Null when Claude doesn't tell. */
  costUsd: number | null
}

export type AskClaude = (question: ClaudeQuestion) => Promise<ClaudeAnswer>

export interface AskClaudeNeeds extends EngineForOneRun {
  runProcessCapture: RunProcessCapture
}

export function createAskClaude({ find, env, runProcessCapture }: AskClaudeNeeds): AskClaude {
  return async ({ prompt, model, options, budgetUsd, cwd = tmpdir(), ...limits }) => {
    const [command, accountEnv] = await Promise.all([find(), env()])
    const { args, input } = withMessage(prompt, [
      ...(model ? ['--model', model] : []),
      ...ONE_RECORD,
      ...options,
      ...['--max-budget-usd', budgetUsd, '--no-session-persistence'],
      ...OWN_SETTINGS_ONLY,
    ])
    const spawnOptions = { cwd, env: accountEnv, input, maxOutput: LONGEST_OUTPUT + 1 }
    const { stdout, ...run } = await runProcessCapture(command, args, { ...spawnOptions, ...limits })
    // Of a longer answer only the end was captured, which is no record.
    if (stdout.length > LONGEST_OUTPUT)
      return { ...run, ...failed('Claude Code answered more than can be read.'), costUsd: null }

    const printed = jsonOf(stdout)
    if (!isRecord(printed)) return { ...run, text: stdout, costUsd: null }
    const costUsd = finiteNumber(printed.total_cost_usd)
    return printed.is_error === true
      ? { ...run, ...failed('Claude Code could not answer. Check that it is signed in.'), costUsd }
      : { ...run, text: textOf(printed.result), costUsd }
  }
}

const failed = (error: string) => ({ ok: false, error, text: '' })
