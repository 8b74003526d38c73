import type { CampaignMission, CampaignState, CampaignView, TestReading } from '../../../../types'

export const STATE_WORDS: Record<CampaignState, string> = {
  running: 'Running',
  needs_you: 'Needs you',
  queued: 'Queued',
  resting: 'Resting',
  paused: 'Paused',
  out_of_budget: 'Out of budget',
  done: 'Done',
}

export const dollars = (amount: number): string => `$${amount.toFixed(Number.isInteger(amount) ? 0 : 2)}`

export const budgetSentence = ({ spent, total }: CampaignView['budget']): string =>
  `Spent ${dollars(spent)} of ${dollars(total)}.`

/** `plain` ends a text without a full stop in dots, which a label doesn't need. */
export const asLabel = (text = ''): string => text.replace(/…$/, '')

/** A mission's status, in the tool's words. */
export const standingOf = ({ status, outcome }: CampaignMission): string =>
  (status === 'ended' && outcome) || status

/** The failing checks, to end a line of dialogue with. */
export function stillToDo({ checks }: TestReading): string {
  const lines = checks.filter(({ ok }) => !ok).map(({ text }) => `• ${text}`)
  return lines.length > 0 ? ` Still to do:\n${lines.slice(0, 6).join('\n')}` : ''
}
