/**
 * A member whose goal is tied to work that has ended asks for a new one, and the command-line tool holds it at every wake
 * until it has one. So the person's reply must really become the goal. The tool keeps the old one as superseded.
 */
import { messageOf } from '../base/errors'
import { type Fields, recordOf, textOf } from '../base/json/fields'
import { collapseSpaces, cutText, withoutColourCodes } from '../base/text/plainText'
import { endingOf } from '../memberRuns/receipt/tickEnding'
import { withoutEndMarks } from '../memberRuns/story/sentences'
import { receiptWaitReason } from '../memberRuns/story/waitReason'

export const GOAL_TITLE_MAX = 160

const FRESH_START = ' (started fresh)'
const LIST_MARKS = /^(?:(?:[-*•>]|\[[ xX]\])\s*)+/

export interface GoalReply {
  slug: string
  text: string
  /** The record of the member's latest run. */
  latest: unknown
  /** Takes what follows `nuvro member`. */
  runMemberCommand?: (args: string[]) => Promise<unknown>
}

export type GoalAdoption =
  | { adopted: true; title: string; goalId: string | null; freshStart: boolean }
  | { adopted: false; reason: 'not_waiting_on_ended_goal' | 'empty_reply' | 'no_runner' }
  | { adopted: false; reason: 'goal_command_failed'; error: string }
  | { adopted: false; reason: 'same_goal_still_tied'; title: string }

/** Never rejects. */
export async function adoptReplyAsGoal({
  slug,
  text,
  latest,
  runMemberCommand,
}: GoalReply): Promise<GoalAdoption> {
  if (!waitsOnEndedGoal(latest)) return { adopted: false, reason: 'not_waiting_on_ended_goal' }
  const ownTitle = replyGoalTitle(text)
  if (!ownTitle) return { adopted: false, reason: 'empty_reply' }
  if (!runMemberCommand || !slug) return { adopted: false, reason: 'no_runner' }

  const setGoal = async (freshStart: boolean): Promise<GoalAdoption> => {
    const title = freshStart ? freshGoalTitle(ownTitle) : ownTitle
    const why = freshStart ? 'Started fresh from the owner reply in chat' : 'Set from the owner reply in chat'
    const answer = recordOf(await runMemberCommand(['goal', slug, title, '--why', why, '--json']))
    if (!isGoalSet(answer)) return commandFailed(textOf(answer.error).slice(0, 300))
    const { id, mission_id } = recordOf(answer.goal)
    if (!mission_id) return { adopted: true, title, goalId: textOf(id) || null, freshStart }
    return freshStart ? { adopted: false, reason: 'same_goal_still_tied', title } : setGoal(true)
  }

  // The tool finds goals by title: the stuck goal's words would bring it back, still tied to the ended work.
  const stuckTitle = textOf(recordOf(recordOf(latest).active_goal).title)
  return setGoal(isSameGoal(ownTitle, stuckTitle)).catch(error => commandFailed(messageOf(error)))
}

export function waitsOnEndedGoal(latest: unknown): boolean {
  const receipt = recordOf(latest)
  return endingOf(receipt).status === 'waiting' && receiptWaitReason(receipt)?.code === 'goal_work_ended'
}

/** One safe argument of a command line: a leading dash would read as an option. */
export function replyGoalTitle(reply: string): string {
  const title = collapseSpaces(withoutColourCodes(textOf(reply))).replace(LIST_MARKS, '')
  if (title.length <= GOAL_TITLE_MAX) return title
  const cut = cutText(title, GOAL_TITLE_MAX)
  const lastBlank = cut.lastIndexOf(' ')
  return withoutLooseEnd(lastBlank > GOAL_TITLE_MAX / 2 ? cut.slice(0, lastBlank) : cut)
}

export const freshGoalTitle = (title: string): string =>
  withoutLooseEnd(cutText(title, GOAL_TITLE_MAX - FRESH_START.length)) + FRESH_START

function isSameGoal(one: string, other: string): boolean {
  const words = (text: string) => withoutEndMarks(replyGoalTitle(text).toLowerCase())
  return words(one) !== '' && words(one) === words(other)
}

const isGoalSet = ({ ok, action }: Fields) =>
  ok !== false && (action === 'goal_created' || action === 'goal_updated')

const commandFailed = (error: string): GoalAdoption => ({
  adopted: false,
  reason: 'goal_command_failed',
  error,
})

const withoutLooseEnd = (text: string) => text.replace(/[ ,;:.-]+$/, '')
