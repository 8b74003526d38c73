/** What a receipt says in plain words of its tick: what happened, what was learned, and what to do better next time. */
import { recordOf, textOf } from '../../base/json/fields'
import type { AgentResult } from '../lanes/lane'
import { isBudgetStop } from '../receipt/tickReceipt'
import { compact } from '../shortText'
import { memberWorkSummary } from '../story/workStory'
import type { LearningTrial } from './trial'

export interface TickFacts {
  member: string
  mode: 'execute' | 'dry_run'
  status: string
  wakeJson?: unknown
  goalTitle?: string | null
  nextStep?: string | null
  proofTarget?: string | null
  selectedTarget?: string | null
  escalationSummary?: string | null
  proofWarnings?: readonly unknown[]
  agent?: Partial<Pick<AgentResult, 'ok' | 'timed_out' | 'stopped_early' | 'output' | 'error'>> | null
  usefulChange?: boolean | null
  /** A finished trial knows better than the rules. */
  trial?: LearningTrial | null
}

/** Its fields are merged into the receipt. */
export interface SelfImprovementNote {
  reflection: { summary: string; learned: string; next_run_improvement: string; recorded_at: string }
  next_run_improvement: string
  self_improvement_proof: string
}

type Rule = [applies: unknown, text: string]

export function buildMemberSelfImprovement(facts: TickFacts): SelfImprovementNote {
  const { member, status, agent, trial, usefulChange } = facts
  const target = facts.selectedTarget || facts.nextStep || facts.goalTitle || facts.proofTarget
  const summary = memberWorkSummary({
    status: isBudgetStop(agent?.error) ? 'budget_used' : status,
    target: compact(target || `${member} member loop`, 180),
    workerSummary: agent?.ok ? workerOutput(facts) : '',
    escalation: facts.escalationSummary,
    usefulChange,
  })
  const learned = trial ? learnedFromTrial(trial) : compact(lessonOf(facts), 500)
  const next = trial ? trial.next_action : adviceOf(facts)
  return {
    reflection: { summary, learned, next_run_improvement: next, recorded_at: new Date().toISOString() },
    next_run_improvement: next,
    self_improvement_proof: trial ? `${learned} ${next}` : `Learned: ${learned} Next: ${next}`,
  }
}

const learnedFromTrial = ({ review, new_review, evidence }: LearningTrial): string =>
  review && new_review ? `Review of ${review.id} (${review.status}): ${review.proof} ${evidence}` : evidence

function lessonOf(facts: TickFacts): string {
  const { agent, proofWarnings, mode } = facts
  const { decision, reason } = recordOf(facts.wakeJson)
  const wake = [compact(textOf(decision), 80), compact(textOf(reason), 140)].filter(Boolean).join(': ')
  const output = workerOutput(facts)
  const rules: Rule[] = [
    [
      isBudgetStop(agent?.error),
      'The last tick used up what it was allowed to cost, so the next attempt must be smaller.',
    ],
    [agent?.timed_out, 'The last tick overran its wall clock, so the next attempt must be smaller.'],
    [agent?.stopped_early, 'The last tick was stopped early before its time limit.'],
    [
      proofWarnings?.length,
      'The wake receipt was missing or unverified, so proof paths need checking before claims.',
    ],
    [
      hasOpenExperiment(facts),
      'The wake found a proposed experiment; the next run should resolve that lane before inventing new work.',
    ],
    [output, `Worker output: ${output}`],
    [wake, `Wake decision: ${wake}.`],
    [mode === 'dry_run', 'The goal and proof target are locked enough to start a real tick.'],
  ]
  return firstOf(rules) ?? 'The member loop should carry the previous receipt into the next wake.'
}

function adviceOf(facts: TickFacts): string {
  const { agent, proofWarnings, status } = facts
  const rules: Rule[] = [
    [agent?.timed_out, 'Shrink scope to one command or one file before spawning the worker again.'],
    [proofWarnings?.length, 'Verify the wake receipt path before reporting proof in the next run.'],
    [
      hasOpenExperiment(facts),
      'Review or close the proposed experiment first, then choose the next bounded move.',
    ],
    [
      agent?.ok,
      'Start from the saved receipt and choose one smaller follow-up instead of rediscovering context.',
    ],
    [
      status === 'needs_user',
      'Wait for the operator answer, then rerun with the same goal instead of switching lanes.',
    ],
    [status === 'blocked', 'Rerun only after the explicit autonomy confirmation is present.'],
  ]
  return (
    firstOf(rules) ??
    'Use the locked goal, next step, and proof target as the first context for the next tick.'
  )
}

const firstOf = (rules: Rule[]) => rules.find(([applies]) => applies)?.[1]

const workerOutput = ({ agent }: TickFacts) => compact(agent?.output, 220)

const hasOpenExperiment = ({ wakeJson }: TickFacts) =>
  recordOf(wakeJson).reason === 'open_experiment_proposed'
