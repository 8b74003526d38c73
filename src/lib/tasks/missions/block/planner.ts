/** The worker of a mission block: Claude, once, in plan mode and with tools that only read. */
import type { AskClaude } from '../../../engines/claude/askClaude'
import { currentClaudeModelId } from '../../../engines/claude/claudeModels'
import { joinParts } from '../../../teamHub/model/shared/text'
import { MISSION_BLOCK_MAX_BUDGET_USD, TIME_IS_UP } from './receipt'

const KILL_AFTER_MS = 1000

const FAKE_PLAN = [
  '## Finding\nThe fake mission inspected the isolated snapshot.',
  '## Evidence\n- Disposable worktree created from source HEAD.',
  '## Plan\n1. Validate the smallest useful implementation.\n2. Keep source changes human-controlled.',
  '## Verification\nRead-only plan complete. No source diff was applied.',
].join('\n\n')

export interface PlannerNeeds {
  env: NodeJS.ProcessEnv
  askClaude: AskClaude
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

export function createPlanner({ env, askClaude }: PlannerNeeds): Planner {
  return async assignment => {
    if (env.TARQUEN_FAKE_MISSION_BLOCK === '1') {
      const ended = { failure: '', timedOut: false, status: 0, stderr: '' }
      return { model: 'fake-mission-agent', plan: FAKE_PLAN, costUsd: 0, ...ended }
    }
    const model = currentClaudeModelId(env.TARQUEN_MISSION_BLOCK_MODEL || 'claude-sonnet-5-5')
    const timeoutMs = assignment.remainingMs() - KILL_AFTER_MS
    if (timeoutMs <= 0) throw new Error(TIME_IS_UP)
    const { ok, text, error, stderr, ...answer } = await askClaude({
      prompt: missionBlockAgentPrompt(assignment),
      model,
      options: ['--safe-mode', '--permission-mode', 'plan', '--tools', 'Read,Glob,Grep'],
      budgetUsd: String(MISSION_BLOCK_MAX_BUDGET_USD),
      cwd: assignment.snapshot,
      timeoutMs,
      forceKillAfterMs: KILL_AFTER_MS,
    })
    const failure = ok ? '' : error || stderr.trim() || 'The mission agent failed.'
    return { ...answer, model, plan: text.trim(), failure, stderr }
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
