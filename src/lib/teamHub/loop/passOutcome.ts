/**
 * What came of a pass of the loop, or of a run of several, from its answer or its receipt. The hub, the pulse, the
 * Commander and the voice all ask here, so that they say the same. Pages may import this.
 */

import type { Fields } from '../../base/json/fields'
import { firstText, hasText, listOf, numberOf, recordOf, textOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import { sum } from '../../base/statistics'
import { oneLine } from '../../base/text/plainText'
import { CLI_MISSING } from '../../productCli/missingCli'

export interface PassOutcome {
  /** A pass is `busy` when another was at work, so that it only looked. A `paused` loop makes none. */
  kind: 'worked' | 'idle' | 'failed' | 'busy' | 'paused'
  /** What couldn't be done, in a sentence for the person. It can stand beside work that was. */
  error: string
  /** A command that clears what is in the way. */
  fixCommand: string | null
}

const TICK_FAILED = 'The last tick failed.'

/** The second kind isn't the mission's fault, so stopping it would help nobody. */
const EXPLANATIONS: [sign: RegExp, sentence: string, isOfMission: boolean][] = [
  [/runner exceeded the tick budget/, 'The last tick ran out of time.', true],
  [
    /(?:native_goal_not_started|requires_native_goal_start)/,
    'One mission needs a Codex goal that this loop cannot start.',
    true,
  ],
  [/Session ID already in use/, 'A stuck Claude session is blocking it.', true],
  [/spawn \S*nuvro\S* ENOENT/, CLI_MISSING, false],
  [/\b(?:ENOSPC|EDQUOT)\b|no space left/i, 'The disk is full. Free some space and try again.', false],
]

export function passOutcome(receipt: unknown): PassOutcome {
  const run = recordOf(receipt)
  // A cadence holds a summary of each of its passes. One that was killed has left none.
  const ticks = listOf(run.tickReceipts ?? run.ticks).filter(isRecord)
  const summaries = ticks.map(({ summary }) => summary).filter(isRecord)
  const passes = summaries.length > 0 ? summaries : [run]

  const setback = passes.flatMap(setbacksOf).at(-1)
  const hasFailed = run.ok === false
  const trouble = setback
    ? explain([setback.error, setback.errorCode], { missionId: textOf(setback.missionId) })
    : hasFailed
      ? explain([...ticks, run].flatMap(({ reason, stderr, error }) => [reason, stderr, error]))
      : { error: '', fixCommand: null }

  const batches = sum(passes.map(batchesOf))
  if (sum(passes.map(countOf)) > batches) return { kind: 'worked', ...trouble }
  if (setback || hasFailed) return { kind: 'failed', ...trouble }
  if (batches > 0) return { kind: 'worked', ...trouble }
  if (run.paused === true) return { kind: 'paused', ...trouble }
  return { kind: passes.every(({ isBusy }) => isBusy === true) ? 'busy' : 'idle', ...trouble }
}

/** The sentence, with what the person can do about it. */
export const withWayOut = ({ error, fixCommand }: Pick<PassOutcome, 'error' | 'fixCommand'>): string =>
  fixCommand ? `${error} To stop that mission, run "${fixCommand}" in a terminal.` : error

const countOf = ({ executedCount }: Fields) => numberOf(executedCount) ?? 0

/** Members that were woken to look for work themselves count as one piece of work. They hide no failure. */
const batchesOf = ({ memberBatchCount, memberOperateKicked }: Fields) =>
  numberOf(memberBatchCount) ?? Number(memberOperateKicked === true)

/** A goal of nobody's isn't the loop's to do, and no failure. */
const setbacksOf = ({ failedActions, skippedActions }: Fields): Fields[] => [
  ...listOf(skippedActions)
    .filter(isRecord)
    .filter(({ skipReason }) => skipReason === 'needs_native_goal_start'),
  ...listOf(failedActions).filter(isRecord),
]

function explain(texts: unknown[], action?: { missionId: string }): Omit<PassOutcome, 'kind'> {
  const text = texts.filter(hasText).join('\n')
  const [, sentence, isOfMission = true] = EXPLANATIONS.find(([sign]) => sign.test(text)) ?? []
  // The id goes into a command that the person may paste into a shell.
  const missionId =
    /^[a-z\d][\w-]*$/i.exec(action?.missionId ?? '')?.[0] ??
    /mission_id["']?\s*:\s*["']([a-z\d][\w-]*)["']/i.exec(text)?.[1]
  return {
    error: sentence ?? (action ? `One piece of work failed: ${reasonIn(texts)}` : TICK_FAILED),
    fixCommand: missionId && isOfMission ? `nuvro mission stop ${missionId}` : null,
  }
}

/** Without the command that failed. */
function reasonIn([error]: unknown[]): string {
  const reason = textOf(error).replace(/^(?:nuvro .*? failed: (?:exit \S+: )?|Mission tick failed: )/s, '')
  const told = firstText(recordOf(jsonOf(reason)), ['error', 'message', 'reason']) || reason
  return oneLine(told, 160).replace(/[^.!?…]$/, '$&.')
}
