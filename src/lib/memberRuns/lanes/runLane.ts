/** What the lanes share that run one process: where it runs, with what, and the record of how it went. */

import { truncate } from '../../base/text/plainText'
import { compact } from '../shortText'
import {
  type AgentResult,
  type LaneContext,
  type LaneRequest,
  LONGEST_OUTPUT,
  LONGEST_STDERR,
  proofOnlyEnv,
} from './lane'
import { spawnProcessWithLineProgress, type WorkerLaunch } from './workerProcess'

/** Stands for the prompt in a recorded command. */
export const PROMPT_MARK = '<prompt>'

export interface LaneRun
  extends Pick<WorkerLaunch, 'command' | 'args' | 'input' | 'onStdoutLine' | 'onOversize'> {
  engine: AgentResult['engine']
  recordedCommand: string
  /** Instead of the tick's own. */
  env?: NodeJS.ProcessEnv | null
}

/** The record's `output` is the program's standard output. */
export async function runLane(
  context: LaneContext,
  { model, maxWallSeconds, execCwd }: LaneRequest,
  { engine, recordedCommand, env, ...launch }: LaneRun,
): Promise<AgentResult> {
  const cwd = execCwd || context.root
  const { stdout, stderr, ...outcome } = await spawnProcessWithLineProgress({
    ...launch,
    cwd,
    env: proofOnlyEnv(env ?? context.env),
    maxWallSeconds,
    worker: context.worker,
  })
  return {
    engine,
    command: recordedCommand,
    cwd,
    model: model || null,
    ...outcome,
    proof_only_env: true,
    output: truncate(stdout, LONGEST_OUTPUT),
    stderr: truncate(stderr, LONGEST_STDERR),
  }
}

/** A line break keeps words that begin with a hyphen from being read as an option. */
export const asArgument = (prompt: string): string => prompt.replace(/^-/, '\n-')

export const modelOption = ({ model }: LaneRequest): string[] => (model ? ['--model', model] : [])

export function tellAnswer({ onProgress }: LaneContext, answer: string): void {
  if (answer.trim()) onProgress({ kind: 'text', text: compact(answer, 500) })
}
