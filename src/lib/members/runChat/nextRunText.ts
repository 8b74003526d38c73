import { plainStartFailure } from '../../chat/startFailure'
import { joinSentences } from '../../memberRuns/story/sentences'
import type { MemberRunOutcome } from './outcome'

/** Where a member that keeps working stands between two runs. */
export interface NextRun {
  /** Of the next check that will really start work. */
  nextAt?: number
  /** Of the last run. */
  outcome?: MemberRunOutcome | null
  startError?: string
  /** How many runs in a row have changed nothing. */
  noChangeStreak?: number
  /** The keep-working switch was turned off. */
  off?: boolean
}

export function memberNextRunText(next: NextRun, formatTime = twelveHourTime): string {
  const because = next.outcome?.onCreditsBecause
  return joinSentences(
    standingText(next, formatTime),
    because && !next.off ? `${because}, so runs use Nuvro credits.` : '',
  )
}

function standingText(next: NextRun, formatTime: (time: number) => string): string {
  const { nextAt, outcome, startError, noChangeStreak = 0, off } = next
  if (off) return 'Stopped working continuously.'
  const when = nextAt ? `at ${formatTime(nextAt)}` : 'soon'
  const retry = `Trying again ${when}.`
  if (startError) {
    const { what, fix } = plainStartFailure(startError)
    return joinSentences(`Could not start: ${what}.`, fix, retry)
  }
  if (outcome?.waitCode === 'model_unavailable') return outcome.text
  if (outcome?.status === 'waiting')
    return joinSentences(
      `Waiting on you: ${outcome.waitingOn || 'your answer'}.`,
      outcome.needsOwner ? outcome.waitFix : retry,
    )
  if (outcome?.status === 'failed') return `Last run did not finish. ${retry}`
  if (outcome?.status === 'nothing' && noChangeStreak >= 2)
    return `Nothing changed in the last ${noChangeStreak} runs. Next run ${when} tries something different.`
  return `Next run ${when}.`
}

function twelveHourTime(time: number): string {
  const date = new Date(time)
  const minutes = String(date.getMinutes()).padStart(2, '0')
  return `${date.getHours() % 12 || 12}:${minutes} ${date.getHours() < 12 ? 'AM' : 'PM'}`
}
