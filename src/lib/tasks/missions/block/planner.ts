/** The worker of a mission block: Claude, once, in plan mode and with tools that only read. */
import { finiteNumber, recordOf, trimmedTextOf } from '../../../base/json/fields'
import { jsonOf } from '../../../base/json/json'
import type { RunProcessCapture } from '../../../base/process/runProcessCapture'
import { ONE_RECORD } from '../../../engines/claude/claudeArguments'
import { currentClaudeModelId } from '../../../engines/claude/claudeModels'
import { OWN_SETTINGS_ONLY } from '../../../engines/claude/foreignFolder'
import type { EngineForOneRun } from '../../../engines/engines'
import { joinParts } from '../../../teamHub/model/shared/text'
import { MISSION_BLOCK_MAX_BUDGET_USD, TIME_IS_UP } from './receipt'

const LONGEST_OUTPUT = 120_000
const KILL_AFTER_MS = 1000

const FAKE_PLAN = [
  '## Finding\nThe fake mission inspected the isolated snapshot.',
  '## Evidence\n- Disposable worktree created from source HEAD.',
  '## Plan\n1. Validate the smallest useful implementation.\n2. Keep source changes human-controlled.',
  '## Verification\nRead-only plan complete. No source diff was applied.',
].join('\n\n')

export interface PlannerNeeds {
  env: NodeJS.ProcessEnv
  claude: EngineForOneRun
  runProcessCapture: RunProcessCapture
}

export interface Assignment {
  prompt: string
  context: string
  projectRoot: string
  sourceHead: string
  snapshot: string
  remainingMs: () => number
}

export interface Planned {
  model: string
  plan: string
  costUsd: number | null
  /** Empty when the worker ended well. */
  failure: string
  timedOut: boolean
  status: number | null
  stderr: string
}

export type Planner = (assignment: Assignment) => Promise<Planned>

export function createPlanner({ env, claude, runProcessCapture }: PlannerNeeds): Planner {
  return async assignment => {
    if (env.TARQUEN_FAKE_MISSION_BLOCK === '1') {
      const ended = { failure: '', timedOut: false, status: 0, stderr: '' }
      return { model: 'fake-mission-agent', plan: FAKE_PLAN, costUsd: 0, ...ended }
    }
    const model = currentClaudeModelId(env.TARQUEN_MISSION_BLOCK_MODEL || 'claude-sonnet-5-5')
    const [command, claudeEnv] = await Promise.all([claude.find(), claude.env()])
    const timeoutMs = assignment.remainingMs() - KILL_AFTER_MS
    if (timeoutMs <= 0) throw new Error(TIME_IS_UP)

    const args = [
      ...['-p', missionBlockAgentPrompt(assignment), '--model', model, ...ONE_RECORD],
      ...['--permission-mode', 'plan', '--tools', 'Read,Glob,Grep'],
      ...[
        '--max-budget-usd',
        String(MISSION_BLOCK_MAX_BUDGET_USD),
        '--no-session-persistence',
        '--safe-mode',
      ],
      // The safe mode still runs the program that a project's settings name for keys.
      ...OWN_SETTINGS_ONLY,
    ]
    const { ok, error, stdout, stderr, status, timedOut } = await runProcessCapture(command, args, {
      cwd: assignment.snapshot,
      env: claudeEnv,
      timeoutMs,
      forceKillAfterMs: KILL_AFTER_MS,
      // One more shows that the beginning is lost, and with it the cost.
      maxOutput: LONGEST_OUTPUT + 1,
    })
    const failure = ok
      ? stdout.length > LONGEST_OUTPUT
        ? 'The mission agent answered more than can be read.'
        : ''
      : error || stderr.trim() || 'The mission agent failed.'
    return { model, ...parseMissionBlockAgentResult(stdout), failure, timedOut, status, stderr }
  }
}

export const missionBlockAgentPrompt = ({
  prompt,
  context,
  projectRoot,
  sourceHead,
}: Pick<Assignment, 'prompt' | 'context' | 'projectRoot' | 'sourceHead'>): string =>
  joinParts(
    [
      'Run one bounded, read-only research and planning mission in this disposable git worktree.',
      `Mission: ${prompt}`,
      context && `\nDocument context:\n${context}`,
      'Hard boundaries:',
      '- Research and plan only. Do not edit, create, delete, rename, or apply files.',
      '- Use only the available Read, Glob, and Grep tools.',
      '- Inspect the repository snapshot when it helps answer the mission.',
      '- Do not run commands, contact external services, create tasks, commit, push, or deploy.',
      '- Return concise Markdown with: Finding, Evidence, Plan, and Verification.',
      '- In Verification, state that this was a read-only plan and no source diff was applied.',
      '- Output only the Markdown result, with no surrounding code fence.',
      `Source project: ${projectRoot}`,
      `Source HEAD: ${sourceHead}`,
    ],
    '\n',
  )

/** What is no JSON is the plan itself. */
function parseMissionBlockAgentResult(stdout: string): Pick<Planned, 'plan' | 'costUsd'> {
  const parsed = jsonOf(stdout)
  const answer = parsed === undefined ? { result: stdout } : recordOf(parsed)
  return { plan: trimmedTextOf(answer.result), costUsd: finiteNumber(answer.total_cost_usd) }
}
