/** How a handoff ended, in the words that the asker reads. */
import { recordOf, trimmedTextOf } from '../../base/json/fields'
import { plainStartFailure, startFailureReason } from '../../chat/startFailure'
import { joinSentences } from '../../memberRuns/story/sentences'
import { engineLabel } from '../brain/engineHolds'
import type { HandoffRecord } from './handoffRecord'
import type { HandoffRun } from './handoffRun'
import { HANDOFF_FALLBACK_CLAUDE_MODEL } from './modelFallback'

const LONGEST_ANSWER = 4000
const FINISHED: HandoffRecord['status'][] = ['done', 'nothing', 'waiting']

export type HandoffResult = ReturnType<typeof handoffResult>

export function handoffResult(
  { exit, failureLines }: HandoffRun,
  { payload, outcome }: Awaited<HandoffRun['ended']>,
  fellBackFrom?: string,
) {
  const isClean = exit?.code === 0
  // A run that was held back ends cleanly, but no engine has seen the ask.
  const wasHeld = Boolean(outcome?.heldBecause)
  const status = wasHeld ? 'failed' : (outcome?.status ?? (isClean ? 'done' : 'failed'))
  const { line, plainReason } = failureOf(failureLines)
  const failed = plainReason ? `Failed: ${plainReason}` : 'Failed.'
  const told = outcome?.text || (isClean ? 'Finished.' : failed)
  const labels = fellBackFrom && fallbackLabels(fellBackFrom)
  const fields = {
    status,
    text: labels ? `${labels.first} hit its limit, so this ran on ${labels.second}. ${told}` : told,
    answer: trimmedTextOf(recordOf(payload.agent).output).slice(0, LONGEST_ANSWER),
    exit_code: exit?.code ?? null,
    signal: exit?.signal ?? null,
    ...(line && { failure_reason: line }),
    ...(fellBackFrom && { model: HANDOFF_FALLBACK_CLAUDE_MODEL }),
  } satisfies Partial<HandoffRecord>
  return { ok: FINISHED.includes(status), wasHeld, plainReason: wasHeld ? '' : plainReason, fields }
}

/** The line that says what went wrong, and the same for the person. Both are empty without one. */
export function failureOf(output: string[]) {
  const { line, fix } = startFailureReason(output)
  const plain = plainStartFailure(line)
  return { line, plainReason: line && joinSentences(`${plain.what}.`, plain.fix || fix) }
}

export function resultPost(to: string, { ok, fields: { text, answer } }: HandoffResult): string {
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
