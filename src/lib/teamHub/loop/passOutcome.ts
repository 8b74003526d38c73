/**
 * How a pass of the loop, or a run of several, went, from its answer or its receipt. The hub, the pulse, the Commander and
 * the voice all ask here, so that they say the same. Pages may import this.
 */

import type { Fields } from '../../base/json/fields'
import { firstText, hasText, listOf, numberOf, recordOf, textOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import { sum } from '../../base/statistics'
import { oneLine } from '../../base/text/plainText'
import { CLI_MISSING } from '../../productCli/missingCli'

export interface PassOutcome {
  /** `busy`: another pass was at work, so this one only looked. `paused`: the loop made no pass. */
  kind: 'worked' | 'idle' | 'failed' | 'busy' | 'paused'
  /** What couldn't be done, in a sentence for the person. Other work may have been done. */
  error: string
  /** A command that removes the obstacle. */
  fixCommand: string | null
}

const TICK_FAILED = 'The last tick failed.'

/** If it isn't the mission's fault, stopping the mission wouldn't help. */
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
  // A cadence holds a summary of each of its passes, except for killed ones.
  const ticks = listOf(run.tickReceipts ?? run.ticks).filter(isRecord)
  const summaries = ticks.map(({ summary }) => summary).filter(isRecord)
  const passes = summaries.length > 0 ? summaries : [run]

  const setback = passes.flatMap(setbacksOf).at(-1)
  const hasFailed = run.ok === false
  const trouble = setback
    ? explain([setback.error, setback.errorCode], { missionId: textOf(setback.missionId) })
    : hasFailed
      ? explain([...ticks, run].flatMap(({ reason, stderr, error }) => [reason, stderr, error]))
      : { error: passes.map(whyWaiting).findLast(Boolean) ?? '', fixCommand: null }

  const batches = sum(passes.map(batchesOf))
  if (sum(passes.map(countOf)) > batches) return { kind: 'worked', ...trouble }
  if (setback || hasFailed) return { kind: 'failed', ...trouble }
  if (batches > 0) return { kind: 'worked', ...trouble }
  if (run.paused === true) return { kind: 'paused', ...trouble }
  return { kind: passes.every(({ isBusy }) => isBusy === true) ? 'busy' : 'idle', ...trouble }
}

/** The error, with what the person can do about it. */
export const withWayOut = ({ error, fixCommand }: Pick<PassOutcome, 'error' | 'fixCommand'>): string =>
  fixCommand ? `${error} To stop that mission, run "${fixCommand}" in a terminal.` : error

const countOf = ({ executedCount }: Fields) => numberOf(executedCount) ?? 0

/** A woken batch of members counts as one piece of work. It hides no failure. */
const batchesOf = ({ memberBatchCount, memberOperateKicked }: Fields) =>
  numberOf(memberBatchCount) ?? Number(memberOperateKicked === true)

/** A skipped goal without an owner is no failure. */
const setbacksOf = ({ failedActions, skippedActions }: Fields): Fields[] => [
  ...listOf(skippedActions)
    .filter(isRecord)
    .filter(({ skipReason }) => skipReason === 'needs_native_goal_start'),
  ...listOf(failedActions).filter(isRecord),
]

/** Work whose teammate is asleep, or may spend nothing more today, only waits. */
function whyWaiting({ skippedActions }: Fields): string {
  const waiting = listOf(skippedActions)
    .map(recordOf)
    .findLast(({ skipReason }) => skipReason === 'spend_limit' || skipReason === 'owner_asleep')
  return waiting ? `One piece of work waits: ${textOf(waiting.error)}` : ''
}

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

/** Leaves out the failed command. */
function reasonIn([error]: unknown[]): string {
  const reason = textOf(error).replace(/^(?:nuvro .*? failed: (?:exit \S+: )?|Mission tick failed: )/s, '')
  const text = firstText(recordOf(jsonOf(reason)), ['error', 'message', 'reason']) || reason
  return oneLine(text, 160).replace(/[^.!?…]$/, '$&.')
}
