import { isRunning, nameOf } from '../../../../lib/apps/zeroDizevudi/words'
import { ellipsize } from '../../../../lib/base/text/plainText'
import { pluralize } from '../../../../lib/base/text/pluralize'
import type { CampaignDetail, Result } from '../../../../types'
import { budgetSentence } from '../model/wording'
import type { DialogueLine } from './dialogue'

export const GUIDE = 'Orb'

/** A mission is marked as running, but nothing on this computer runs it. */
export const looksStuck = ({ working, campaign }: CampaignDetail): boolean =>
  !working && campaign.missions.some(isRunning)

/** The dialogue box's line outside conversations. */
export function campaignStatusLine(
  status: Result | undefined,
  view: CampaignDetail | undefined,
): DialogueLine {
  const line = (speaker: string, text: string, wet = false): DialogueLine => ({
    speaker,
    text,
    wet,
    mode: 'choice',
  })
  if (status && !status.ok) return line(GUIDE, `I can’t run campaigns yet. ${status.error ?? ''}`)
  if (!view) return line(GUIDE, 'Hi.')

  const { state, stop_reason, missions, owner } = view.campaign
  const lead = nameOf(owner)
  const budget = budgetSentence(view.campaign.budget)
  if (looksStuck(view)) return line(lead, 'A mission looks stuck. Clear it, then Keep going.', true)
  if (state === 'done')
    return line(lead, stop_reason === 'judge_passed' ? 'Done. The test passes.' : 'This campaign is closed.')
  if (state === 'needs_you') return line(lead, 'We need you. See Your turn.', true)
  if (state === 'paused') return line(lead, 'Paused.')
  if (state === 'out_of_budget') return line(lead, `We hit the spending cap. ${budget}`)
  if (!view.working)
    return line(
      lead,
      `${view.stopped ?? `Resting after ${pluralize(missions.length, 'mission')}.`} ${budget}`,
    )

  const newest = view.activity.at(-1)
  if (newest) return line(nameOf(newest.who), ellipsize(newest.text, 140))
  const at = missions.findIndex(isRunning)
  if (at < 0) return line(lead, `Planning the ${missions.length > 0 ? 'next' : 'first'} mission.`)
  const objective = view.missions.find(({ id }) => id === missions[at]?.id)?.objective
  return line(lead, `Mission ${at + 1} is running. ${ellipsize(objective || 'Working on it.', 160)}`)
}
