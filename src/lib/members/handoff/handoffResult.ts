/** How a handoff ended, in the words that the asker reads. */
import { recordOf, trimmedTextOf } from '../../base/json/fields'
import { plainStartFailure, startFailureReason } from '../../chat/startFailure'
import { engineWorked } from '../../memberRuns/receipt/tickReceipt'
import { joinSentences } from '../../memberRuns/story/sentences'
import { engineLabel } from '../brain/engineHolds'
import type { MemberRunOutcome } from '../runChat/outcome'
import type { HandoffRecord } from './handoffRecord'
import type { HandoffRun } from './handoffRun'
import { HANDOFF_FALLBACK_CLAUDE_MODEL } from './modelFallback'

/** Cut at the front: the answer comes last. */
const LONGEST_ANSWER = 4000

export const isFinished = (status: HandoffRecord['status']): boolean =>
  ['done', 'nothing', 'waiting'].includes(status)

export type HandoffResult = ReturnType<typeof handoffResult>

export function handoffResult(
  { exit, failureLines }: HandoffRun,
  { payload, outcome }: Awaited<HandoffRun['ended']>,
  { to, fell_back_from }: HandoffRecord,
) {
  // A run that was held back, or whose model was refused, may end cleanly, but no engine has seen the ask.
  const hasWorked = engineWorked(payload)
  const reported = outcome?.status ?? (hasWorked ? 'done' : 'failed')
  const status = hasWorked || !isFinished(reported) ? reported : 'failed'
  const { line, plainReason } = failureOf(failureLines)
  const text = wordsFor(outcome, to) || (hasWorked ? 'Finished.' : 'Failed.')
  const labels = fell_back_from && fallbackLabels(fell_back_from)
  const fields = {
    status,
    text: labels ? `${labels.first} hit its limit, so this ran on ${labels.second}. ${text}` : text,
    answer: hasWorked ? trimmedTextOf(recordOf(payload.agent).output).slice(-LONGEST_ANSWER) : '',
    exit_code: exit?.code ?? null,
    signal: exit?.signal ?? null,
    ...(line && { failure_reason: line }),
    ...(fell_back_from && { model: HANDOFF_FALLBACK_CLAUDE_MODEL }),
  } satisfies Partial<HandoffRecord>
  // A receipt knows better than the error output why nothing was begun.
  return { ok: isFinished(status), plainReason: reported === 'failed' ? plainReason : '', fields }
}

/** The model is chosen in the receiver's chat, and these words are read in the asker's. */
const wordsFor = (outcome: MemberRunOutcome | null, to: string): string | undefined =>
  outcome?.waitCode === 'model_unavailable'
    ? `${outcome.waitingOn}. Choose another model in ${to}'s chat.`
    : outcome?.text

/** The line that says what went wrong, and the same for the person. Both are empty without one. */
export function failureOf(output: string[]) {
  const { line, fix } = startFailureReason(output)
  const plain = plainStartFailure(line)
  return { line, plainReason: line && joinSentences(`${plain.what}.`, plain.fix || fix) }
}

export function resultPost(
  to: string,
  { ok, fields: { text, answer } }: { ok: boolean; fields: Pick<HandoffResult['fields'], 'text' | 'answer'> },
): string {
  const lead = ok ? `${to} finished your handoff.` : `${to} could not finish your handoff.`
  return `${lead} ${text}${answer && answer !== text ? `\n\n${answer}` : ''}`
}

export function startedText({ to, fell_back_from }: HandoffRecord): string {
  const labels = fell_back_from && fallbackLabels(fell_back_from)
  const how = labels ? ` on ${labels.second}, because ${labels.first} hit its limit` : ''
  return `${to} started on it${how}. The result will be posted in this chat when it is done.`
}

const fallbackLabels = (firstModel: string) => ({
  first: engineLabel('claude', firstModel),
  second: engineLabel('claude', HANDOFF_FALLBACK_CLAUDE_MODEL),
})
