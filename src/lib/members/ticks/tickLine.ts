/**
 * The one line that a run gets in the desk when nobody watched it: what was finished, that it stopped, or that it needs
 * the person's call. A run with nothing new to say gets none.
 */
import { type Fields, firstText, numberOf, recordOf, textOf } from '../../base/json/fields'
import { capitalizeLabel } from '../../base/text/capitalizeLabel'
import { compactPlainText } from '../../base/text/plainText'
import { endingOf } from '../../memberRuns/receipt/tickEnding'
import { safeWorkPhrase } from '../../memberRuns/story/safeWorkPhrase'
import { withoutEndMarks } from '../../memberRuns/story/sentences'
import { codesInWords } from '../runChat/runText'
import { ASK_FIELDS, memberTickWorkEvidence } from './evidence'
import { isSameText, type RecentTick, repeatKey } from './repeats'

export interface MemberTickChatLine extends RecentTick {
  outcome: 'worked' | 'blocked' | 'stopped'
  statusLabel: 'Worked' | 'Blocked' | 'Stopped'
}

/** What the desk has told already. */
export interface ToldTicks {
  previousBlockedReason?: string
  previousText?: string
  recentTicks?: readonly RecentTick[]
}

interface Blocker {
  reason: string
  needsPerson: boolean
  /** By the person, or with the application. `reason` is a code then. */
  wasStopped: boolean
}

const CONTENT_FREE = [
  /^(?:finished another piece of work on|worked on|lined up the next piece of work on)\b/i,
  /^checked on\b.*\bnothing new\b/i,
  /^ran one \S+ tick/i,
]

export function memberTickChatMessage(found: unknown, told: ToldTicks = {}): MemberTickChatLine | null {
  const receipt = recordOf(found)
  const work = memberTickWorkEvidence(receipt)?.value
  if (!work || endingOf(receipt).held || endingOf(work).held) return null
  const blocker = blockerOf(receipt, work)
  return blocker ? blockedLine(blocker, told) : workedLine(receipt, work, told)
}

/** It says only that work happened, which the member's status shows anyway. */
export function isContentFreeTickLine(text: string): boolean {
  const line = textOf(text).replace(/^finished:\s*/i, '')
  return CONTENT_FREE.some(form => form.test(line))
}

function blockerOf(receipt: Fields, work: Fields): Blocker | null {
  const agent = recordOf(receipt.agent)
  const { code, status, label } = endingOf(receipt)
  const ask = firstText(receipt, ASK_FIELDS).trim()
  const needsPerson = status === 'waiting' || ask !== ''
  const wentWrong = [status, endingOf(work).status].some(
    ending => ending === 'failed' || ending === 'stopped',
  )
  if (!needsPerson && !wentWrong) return null

  const reasons = [
    ...[ask, label, receipt.blocked_reason, receipt.blockedReason, receipt.blocker, receipt.reason],
    ...[recordOf(receipt.early_exit).reason, recordOf(receipt.earlyExit).reason],
    ...[work.reason, work.error, receipt.error, agent.error],
    ...[receipt, work].map(record => firstText(record, ['status', 'state'])),
  ]
  const reason = reasons.map(plainReason).find(Boolean) ?? 'The tick could not finish'
  return { reason, needsPerson, wasStopped: code === 'stopped' }
}

const plainReason = (reason: unknown) =>
  capitalizeLabel(withoutEndMarks(compactPlainText(codesInWords(textOf(reason), /[_-]/g), 220)).trim())

function blockedLine(
  { reason, needsPerson, wasStopped }: Blocker,
  told: ToldTicks,
): MemberTickChatLine | null {
  const { previousBlockedReason, recentTicks = [] } = told
  const knownReasons = [previousBlockedReason, ...recentTicks.map(tick => tick.blockedReason)]
  if (knownReasons.some(known => known && repeatKey(known) === repeatKey(reason))) return null
  if (needsPerson)
    return {
      outcome: 'blocked',
      statusLabel: 'Blocked',
      blockedReason: reason,
      text: `${reason}. Needs your call.`,
    }
  // A crash or a limit asks nothing of the person: one such line is enough until they write again.
  if (recentTicks.some(tick => tick.statusLabel === 'Stopped')) return null
  const text = wasStopped ? 'Stopped before finishing.' : `Stopped: ${reason}.`
  return { outcome: 'stopped', statusLabel: 'Stopped', blockedReason: reason, text }
}

function workedLine(receipt: Fields, work: Fields, told: ToldTicks): MemberTickChatLine | null {
  const { previousText, recentTicks = [] } = told
  if (receipt.useful_change === false) return null
  const summary = [receipt.reflection, receipt, work, work.parsed, work.result]
    .map(source => recordOf(source).summary)
    .concat([work.message])
    .map(text => compactPlainText(safeWorkPhrase(textOf(text), 300), 300))
    .find(Boolean)
  if (!summary || summaryCountsContradictReceipt(summary, [receipt, work, recordOf(work.parsed)])) return null

  const lead =
    receipt.useful_change === true && !/^(?:finished|worked|checked)/i.test(summary) ? 'Finished: ' : ''
  const text = `${lead}${withoutEndMarks(summary)}.`
  const isRepeat =
    (previousText && isSameText(previousText, text)) ||
    recentTicks.some(tick => repeatKey(tick.text) === repeatKey(text))
  if (isRepeat || isContentFreeTickLine(text)) return null
  return { outcome: 'worked', statusLabel: 'Worked', blockedReason: '', text }
}

/** A member writes its summary from memory: "3 files" beside `files_changed: 7` isn't shown. */
function summaryCountsContradictReceipt(summary: string, sources: Fields[]): boolean {
  const counts = sources
    .flatMap(source => Object.entries(source))
    .filter(([, value]) => numberOf(value) !== null)
  return [...summary.toLowerCase().matchAll(/(\d+)\s*([a-z][a-z_]{0,23})/g)].some(([, claimed, word]) =>
    counts.some(([field, count]) => {
      const name = field.toLowerCase()
      return count !== Number(claimed) && [name, ...name.split('_')].includes(word!)
    }),
  )
}
