/** The campaigns of a folder, for the halls in the world. */
import type { CampaignView, Outcome, WorldCampaign } from '../../../types'
import { refuse } from '../../base/answers'
import { finiteNumber, textOf } from '../../base/json/fields'
import { collapseSpaces } from '../../base/text/plainText'
import { type CampaignTool, withLists } from './campaignTool'
import { CAMPAIGN_ID, CAMPAIGN_STATES, isRunning } from './words'

const isStrictSlug = (slug: unknown): slug is string => /^[a-z0-9]+(?:-[a-z0-9]+)*$/.test(textOf(slug))

export async function projectCampaigns(
  tool: CampaignTool,
  folder: string,
): Promise<Outcome<{ campaigns: WorldCampaign[] }>> {
  const answer = await tool.campaign(folder, ['list'], { timeoutMs: 30_000 }).catch(() => undefined)
  if (!Array.isArray(answer?.campaigns)) return refuse('Campaigns unavailable')
  const campaigns = answer.campaigns
    .map(withLists)
    .filter(({ id }) => CAMPAIGN_ID.test(textOf(id)))
    .map(hallOf)
    .sort((one, other) => CAMPAIGN_STATES.indexOf(one.state) - CAMPAIGN_STATES.indexOf(other.state))
  return { ok: true, campaigns: campaigns.slice(0, 24) }
}

function hallOf({ id, title, state, owner, seats, missions, last_judge, asks }: CampaignView): WorldCampaign {
  const members = (rows: { member: unknown }[]) =>
    [...new Set(rows.map(row => row.member).filter(isStrictSlug))].slice(0, 12)
  const sentence = [...collapseSpaces(title).replace(/([.!?]) .*/, '$1')]
  const reading = finiteNumber(last_judge?.reading)
  return {
    id,
    title: (sentence.length > 70 ? [...sentence.slice(0, 69), '…'] : sentence).join('') || id,
    state: CAMPAIGN_STATES.includes(state) ? state : 'resting',
    owner: isStrictSlug(owner) ? owner : null,
    seats: members(seats),
    inside: members(missions.filter(isRunning)),
    passed: last_judge?.passed === true,
    reading: reading !== null && reading >= 0 && reading <= 1 ? reading : null,
    asks: asks.length,
  }
}
