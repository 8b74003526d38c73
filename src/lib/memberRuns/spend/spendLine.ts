/** What today's work of a member cost, what is left and when there is more, in one line for the person. */
import type { MemberSpendStatus } from '../../../types'
import { pluralize } from '../../base/text/pluralize'
import { joinSentences } from '../story/sentences'

export interface SpendReader {
  /** What the member's engine runs on, such as "Claude"; nothing when it bills its work. */
  subscription?: string
  /** In the person's own time. */
  formatTime: (time: Date) => string
}

export const dollars = (usd: number): string => `$${Number.isInteger(usd) ? usd : usd.toFixed(2)}`

export function spendLine(spend: MemberSpendStatus, { subscription, formatTime }: SpendReader): string {
  if (!spend.ok) return joinSentences('What was spent today can’t be read, so no work starts.', spend.damage)
  const { runs, estCostUsd, billedCostUsd, countedUsd, openUsd, capUsd, capIsDefault, hold } = spend
  const today = `Today: ${runs === 0 ? 'no runs yet' : pluralize(runs, 'run')}`
  const counted = `about ${dollars(countedUsd)} of ${dollars(capUsd)}`
  const dayEnd = formatTime(new Date(spend.dayEndsAt))
  const more = hold && (hold.until ? `More at ${dayEnd}.` : hold.reason)
  const live =
    openUsd === null
      ? 'The run that is going began without a limit. Stop it if it may not go on.'
      : openUsd > 0 && `The run that is going may use up to ${dollars(openUsd)}.`

  if (!capIsDefault || !subscription)
    return `${today}, ${counted}. ${live || more || `${dollars(capUsd - countedUsd)} left until ${dayEnd}.`}`
  const used = `about ${dollars(estCostUsd - billedCostUsd)} of your ${subscription} subscription`
  // Past its usage limit it goes on with credits, and those have a limit.
  const credits = billedCostUsd > 0 && `${counted} in Nuvro credits`
  return joinSentences(
    `${[today, runs > 0 && used, credits].filter(Boolean).join(', ')}.`,
    live || more || '',
  )
}
