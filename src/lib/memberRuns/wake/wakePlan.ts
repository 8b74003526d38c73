/** What the tool's wake says that the member should work on, each as one line. */
import { type Fields, recordOf, textOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { compact } from '../shortText'

const DEFAULT_PROOF_TARGET =
  'Verify one bounded member tick with a receipt or task proof before claiming completion.'
const DEFAULT_STOP_RULE =
  'Stop if proof is missing, risk is unclear, or the next move would require new authority.'

export interface WakePlan {
  goal: Fields | null
  experiment: Fields | null
  goalTitle: string
  proposedNextStep: string
  boardPick: string
  proofTarget: string
  stopRule: string
}

export function deriveWakePlan(wakeJson: unknown, slug: string): WakePlan {
  const answer = recordOf(wakeJson)
  const goal = isRecord(answer.active_goal) ? answer.active_goal : null
  const experiment = isRecord(answer.current_experiment) ? answer.current_experiment : null
  const mission = recordOf(answer.mission)
  const step = (...texts: unknown[]) => wakeLine(normalizeMemberTarget(firstNonEmpty(texts), slug))
  const rule = (...texts: unknown[]) => wakeLine(firstNonEmpty(texts))
  return {
    goal,
    experiment,
    goalTitle: step(goal?.title),
    proposedNextStep: step(experiment?.next_step, experiment?.title, answer.next_command),
    boardPick: step(answer.next_command),
    proofTarget: rule(
      [experiment?.proof_target, answer.proof_target],
      [goal?.acceptance, recordOf(answer.goal).acceptance, mission.acceptance],
      DEFAULT_PROOF_TARGET,
    ),
    stopRule: rule(experiment?.stop_rule, answer.stop_rule, mission.stop_rule, DEFAULT_STOP_RULE),
  }
}

/** A field of the tool's answer as a receipt or a prompt takes it. */
export const wakeLine = (value: unknown): string => compact(textOf(value), 200)

const firstNonEmpty = (texts: unknown[]): string => texts.flat(3).map(textOf).find(wakeLine) ?? ''

/** The tool writes the word "member" where the claimant belongs. */
const normalizeMemberTarget = (text: string, slug: string): string =>
  text.replace(/(nuvro\s+task\s+claim\s+\S+\s+--as\s+)member(?![\w-])/gi, (_, command) => command + slug)
