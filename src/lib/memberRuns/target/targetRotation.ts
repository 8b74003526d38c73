/**
 * Which piece of work a tick takes. One that three runs in a row didn't move is set aside, so that a member who keeps
 * working doesn't try it for ever. The state travels in the receipts.
 */
import { listOf, recordOf, textOf } from '../../base/json/fields'
import { compact } from '../shortText'
import { memberEscalationStory } from '../story/workStory'

export const TARGET_FAILURE_LIMIT = 3
const MOST_SET_ASIDE = 12

export type TargetCandidate = string | { target: string; priority?: number; ready?: boolean }

export interface SetAsideTarget {
  target: string
  note: string
  blocked_at: string | null
}

/** The receipt keeps it as `target_backoff`. */
export interface TargetBackoff {
  target: string
  consecutive_failures: number
  /** The oldest first. */
  blocked_targets: SetAsideTarget[]
  /** These two only right after a target was set aside. */
  rotated_to?: string
  blocked_at?: string
}

export interface TargetSelection {
  target: string
  candidates: string[]
  retried_set_aside: boolean
  /** For the prompt. */
  notice_lines: string[]
}

export interface TargetResult {
  state: TargetBackoff
  escalation_summary: string | null
  blocked_note: string | null
}

export const uniqueTargets = (candidates: TargetCandidate[]): string[] =>
  rank(candidates).map(({ target }) => target)

export function readTargetBackoff(previousReceipt: unknown): TargetBackoff {
  const stored = recordOf(recordOf(previousReceipt).target_backoff)
  const failures = Number.isInteger(stored.consecutive_failures) ? Number(stored.consecutive_failures) : 0
  const state = {
    target: targetText(stored.target),
    consecutive_failures: Math.max(0, failures),
    blocked_targets: listOf(stored.blocked_targets)
      .map(recordOf)
      .map(({ target, note, blocked_at }) => ({
        target: targetText(target),
        note: compact(textOf(note), 360),
        blocked_at: textOf(blocked_at) || null,
      }))
      .filter(({ target }) => target),
  }
  return { ...state, blocked_targets: setAsideIn(state, textOf(stored.blocked_at) || null) }
}

export function selectOperateTarget(
  slug: string,
  candidates: TargetCandidate[],
  state: TargetBackoff,
  missionTargets: string[] = [],
): TargetSelection {
  const all = [...candidates, ...missionTargets, `${slug} member loop`]
  const { target, retried_set_aside } = choose(all, setAsideIn(state), state.target)
  const isStuck = hasReachedLimit(state)
  const notices = [
    isStuck &&
      `- Heads up: the last ${state.consecutive_failures} runs on "${state.target}" changed nothing. Do not repeat that approach.`,
    isStuck &&
      target !== state.target &&
      `- Work on "${target}" this run instead: a different piece of your mission.`,
    retried_set_aside &&
      `- Every target was set aside after runs that changed nothing. "${target}" was set aside longest ago, so it gets another try. Use a different approach than before, or pick a smaller, different piece of your MISSION.md North Star. If nothing useful is left, say why and stop.`,
  ].filter(line => line !== false)
  return {
    target,
    candidates: uniqueTargets(all),
    retried_set_aside,
    notice_lines: notices.length > 0 ? ['Change of approach:', ...notices] : [],
  }
}

export function recordTargetResult(
  before: TargetBackoff,
  selection: TargetSelection,
  isSuccess: boolean,
  now = new Date(),
): TargetResult {
  const target = targetText(selection.target)
  const blocked_at = now.toISOString()
  const retried = before.blocked_targets.find(entry => entry.target === target)
  const others = before.blocked_targets.filter(entry => entry.target !== target)
  const failures = isSuccess ? 0 : 1 + (before.target === target ? before.consecutive_failures : 0)
  const stateWith = (...last: SetAsideTarget[]) => ({
    target,
    consecutive_failures: failures,
    blocked_targets: [...others, ...last].slice(-MOST_SET_ASIDE),
  })
  const quiet = { escalation_summary: null, blocked_note: null }

  // To the back of the line, so that the next run tries another.
  if (retried && !isSuccess) return { state: stateWith({ ...retried, blocked_at }), ...quiet }
  if (failures < TARGET_FAILURE_LIMIT) return { state: stateWith(), ...quiet }

  const note = setAsideNote(TARGET_FAILURE_LIMIT, target)
  const state = stateWith({ target, note, blocked_at })
  const next = choose(selection.candidates, state.blocked_targets, target).target
  const rotated_to = next === target ? `${target} follow-up` : next
  return {
    state: { ...state, rotated_to, blocked_at },
    escalation_summary: memberEscalationStory(target, rotated_to),
    blocked_note: note,
  }
}

/** The best that isn't set aside; else the one set aside longest ago. Ties keep the caller's order. */
function choose(candidates: TargetCandidate[], setAside: SetAsideTarget[], avoided: string) {
  const ranked = rank(candidates)
  const entryOf = (target: string) => setAside.find(entry => entry.target === target)
  const [best] = ranked
    .filter(({ target }) => !entryOf(target))
    .sort((one, other) => Number(other.ready) - Number(one.ready) || other.priority - one.priority)
  if (best) return { target: best.target, retried_set_aside: false }

  const since = (target: string) => Date.parse(entryOf(target)?.blocked_at ?? '') || 0
  const [oldest] = ranked
    .filter(({ target }) => target !== avoided)
    .sort((one, other) => since(one.target) - since(other.target))
  return { target: oldest?.target ?? avoided, retried_set_aside: true }
}

function rank(candidates: TargetCandidate[]) {
  return candidates
    .map(candidate => (typeof candidate === 'string' ? { target: candidate } : candidate))
    .map(({ target, priority = 0, ready = true }) => ({ target: targetText(target), priority, ready }))
    .filter(({ target }, index, all) => target && all.findIndex(first => first.target === target) === index)
}

/** A target at the limit is set aside, even where the list doesn't say so. */
function setAsideIn(state: TargetBackoff, blocked_at: string | null = null): SetAsideTarget[] {
  const { target, consecutive_failures, blocked_targets } = state
  if (!hasReachedLimit(state) || blocked_targets.some(entry => entry.target === target))
    return blocked_targets
  return [...blocked_targets, { target, note: setAsideNote(consecutive_failures, target), blocked_at }]
}

const hasReachedLimit = ({ target, consecutive_failures }: TargetBackoff) =>
  target !== '' && consecutive_failures >= TARGET_FAILURE_LIMIT

const setAsideNote = (tries: number, target: string) => `Set aside after ${tries} failed tries: ${target}.`

const targetText = (value: unknown) => compact(textOf(value), 180)
