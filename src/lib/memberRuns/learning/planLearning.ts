/** Before a keep-working run: what the last trial of the same work and the newest review have to say to it. */
import { type Fields, listOf, recordOf } from '../../base/json/fields'
import { isRecord } from '../../base/json/json'
import { latestReview } from './latestReview'
import { clip, hasScope, type Review, type TrialScope } from './trial'

export interface LearningRequest {
  member: string
  goalId?: string | null
  /** The member's goals file. */
  goals?: unknown
  experimentId?: string | null
  target?: string | null
  proofTarget?: string | null
  inbox?: string | null
  scoreId?: string | null
  /** The trial in the member's latest file. */
  previous?: unknown
  history?: unknown[]
  tasks?: unknown
}

export interface LearningPlan {
  scope: TrialScope
  target: string
  experimentId: string | null
  review: Review | null
  newReview: boolean
  /** The prior trial of this scope, as it was stored. */
  previous: Fields | null
  /** For the prompt. */
  lines: string[]
}

/** Null when there is no work to make a trial of. */
export function planLearning(request: LearningRequest): LearningPlan | null {
  const { member, goalId, inbox, scoreId, target, tasks, history = [] } = request
  const hasLastingScope = Boolean(goalId || inbox || scoreId)
  if (!hasLastingScope && !target) return null
  const scope: TrialScope = {
    member,
    goal_id: goalId || null,
    inbox: inbox || null,
    score_id: scoreId || null,
    target: (!hasLastingScope && target) || null,
  }
  const previous =
    [request.previous, ...history].filter(isRecord).find(trial => hasScope(trial, scope)) ?? null
  const goals = goalId && !inbox ? listOf(recordOf(request.goals).goals) : []
  const goal = goals.find(candidate => recordOf(candidate).id === goalId)
  const focus = clip(inbox || target)
  const review = latestReview({ goal, target: focus, previous, tasks, member })
  const seen = recordOf(previous?.review)
  const newReview = review !== null && (review.id !== seen.id || review.at !== seen.at)
  const plan = {
    scope,
    target: focus,
    experimentId: request.experimentId || null,
    review,
    newReview,
    previous,
  }
  return { ...plan, lines: experimentLines(plan, inbox ? '' : clip(request.proofTarget)) }
}

function experimentLines({ review, newReview, previous }: Omit<LearningPlan, 'lines'>, proofTarget: string) {
  const approach = clip(previous?.approach)
  const gain = previous?.last_measured_gain
  return [
    'Dovovo Vo experiment for this work:',
    'When there is actionable work, choose one change to how you do it. Establish the baseline, predict what will improve and repeat the same check afterward. Follow current inbox instructions first.',
    proofTarget && `Proof to compare: ${proofTarget}`,
    ...(review ? reviewLines(review) : []),
    previous &&
      `Previous trial on ${clip(previous.target)}: ${clip(previous.evidence)}${approach && ` Approach tried: ${approach}`}`,
    !newReview && clip(previous?.next_action),
    isRecord(gain) &&
      `Previously measured ${gain.metric}: ${gain.before} to ${gain.after}. ${clip(gain.approach)} See ${gain.receipt}`,
    'End with a separate line beginning "Approach tried:" naming the specific method you used. Leave the verifier and its result with the work. Never approve your own experiment.',
  ].filter((line): line is string => Boolean(line))
}

const reviewLines = ({ id, status, lesson, proof }: Review) => [
  `Reviewed ${id} (${status}): ${lesson}. Evidence: ${proof}`,
  status === 'accepted'
    ? 'Apply that lesson where it fits and test it on the next case.'
    : 'Change the approach to address the reviewer’s feedback.',
]
