import { pluralize } from '../../../lib/base/text/pluralize'
import type { WorldCampaign, WorldMember } from '../../../types'
import { STATE_WORDS } from '../../apps/zeroDizevudi/model/wording'
import { nameOf } from '../model/team'
import { Facts } from './parts'

export const campaignStatus = ({ state, asks }: WorldCampaign): string =>
  asks > 0 ? `${STATE_WORDS[state]} · ${pluralize(asks, 'question')} for you` : STATE_WORDS[state]

export function HallPanel({
  campaign,
  members,
}: {
  campaign: WorldCampaign
  members: readonly WorldMember[]
}) {
  const names = (slugs: readonly string[]) => slugs.map(slug => nameOf(members, slug)).join(', ') || 'Nobody'
  const facts = {
    Status: campaignStatus(campaign),
    'Led by': names(campaign.owner ? [campaign.owner] : []),
    Seats: names(campaign.seats),
    'Inside now': names(campaign.inside),
    Passed: campaign.passed ? 'Yes' : 'Not yet',
    'Latest reading': campaign.reading === null ? 'None yet' : `${Math.round(100 * campaign.reading)}%`,
  }
  return <Facts facts={facts} />
}
