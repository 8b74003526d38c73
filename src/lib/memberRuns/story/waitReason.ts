import { type Fields, firstText, recordOf, textOf } from '../../base/json/fields'
import { collapseSpaces } from '../../base/text/plainText'

/** Why a member waits, in words for the person. What members say of it is often written for engineers. */
export interface PlainWaitReason {
  /** For programs only. */
  code: 'goal_work_ended' | 'needs_owner'
  subject: 'goal' | ''
  /** Goes on with a sentence about the subject, or else about the member. */
  reason: string
  /** What the person can do. */
  fix: string
  needsOwner: true
}

export const NEW_GOAL_FIX = 'Reply with a new goal.'

const FINISHED = /^(?:complete|completed|done|finished)$/i

const ENDED_GOAL = [
  /^goal_mission_terminal:([a-z_]+)$/i,
  /is pinned to mission\s+\S+\s*\(([a-z_ ]+)\)/i,
  /^mission\s+\S+\s+is\s+([a-z_]+)/i,
]

const FOR_ENGINEERS = [
  /mission[-_ ]\d{4}[-_ ]\d{2}[-_ ]\d{2}/i,
  /\bm(?:-[a-z\d]+){4}/i,
  /\bnuvro (?:member|mission|task|worktree)\b/i,
  /goals\.json|\b(?:worktree|verifier|runner|retire|pinned to)\b/i,
]

/** Nothing when the text is plain already. */
export function plainWaitReason(raw: unknown): PlainWaitReason | undefined {
  const text = collapseSpaces(raw)
  for (const form of ENDED_GOAL) {
    const state = form.exec(text)?.[1]
    if (state)
      return {
        code: 'goal_work_ended',
        subject: 'goal',
        reason: FINISHED.test(state.trim())
          ? 'is tied to work that already finished'
          : 'is tied to work that was stopped',
        fix: NEW_GOAL_FIX,
        needsOwner: true,
      }
  }
  if (!FOR_ENGINEERS.some(words => words.test(text))) return undefined
  return {
    code: 'needs_owner',
    subject: '',
    reason: 'needs you before it can go on',
    fix: 'Reply to say what to do next.',
    needsOwner: true,
  }
}

/** Completes "Waiting on you: ". */
export function plainWaitClause(wait: PlainWaitReason | undefined, who = 'it'): string {
  if (!wait) return ''
  const whose = who === 'it' ? 'its' : `${who}'s`
  return wait.subject ? `${whose} ${wait.subject} ${wait.reason}` : `${who} ${wait.reason}`
}

export const receiptAsk = (receipt: Fields): string => firstText(receipt, ['ask', 'human_ask'])

export const receiptWaitReason = (receipt: Fields): PlainWaitReason | undefined =>
  plainWaitReason(receiptAsk(receipt)) ?? plainWaitReason(receipt.reason)

/** What the wake of a tick waits on. Empty where it doesn't say, or where an engine was started all the same. */
export function waitsOn({ agent, wake }: Fields): string {
  const { decision, reason, resolved } = recordOf(wake)
  const code = decision === 'wait' && !agent ? textOf(recordOf(resolved).reason || reason) : ''
  return code === 'open_experiment_proposed' ? 'experiment review' : code.replaceAll('_', ' ').trim()
}
