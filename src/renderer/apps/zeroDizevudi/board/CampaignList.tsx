import { Plus } from 'lucide-react'
import type { CampaignMission, CampaignRow } from '../../../../types'
import { Button } from '../../../ui'
import { STATE_WORDS, standingOf } from '../model/wording'

export interface CampaignListProps {
  rows: CampaignRow[]
  selectedId: string
  onSelect: (id: string) => void
  onNew: () => void
}

export const CampaignList = ({ rows, selectedId, onSelect, onNew }: CampaignListProps) => (
  <nav className="apps-zero-list" aria-label="Campaigns">
    <Button icon={<Plus />} onClick={onNew}>
      New campaign
    </Button>
    {rows.map(({ id, folderName, campaign, error }) => (
      <button
        key={id}
        type="button"
        className="apps-zero-campaign"
        aria-pressed={id === selectedId}
        onClick={() => onSelect(id)}
      >
        <b title={campaign?.title}>{campaign?.title ?? id}</b>
        <span>
          <span className="apps-zero-badge" data-state={campaign?.state ?? 'missing'}>
            {campaign ? STATE_WORDS[campaign.state] : 'Missing'}
          </span>
          {campaign?.missions.map(mission => (
            <MissionMark key={mission.id} mission={mission} />
          ))}
          <small title={error}>{error ?? folderName}</small>
        </span>
      </button>
    ))}
  </nav>
)

export const MissionMark = ({ mission }: { mission: CampaignMission }) => (
  <i className="apps-zero-mark" data-standing={standingOf(mission)} title={standingOf(mission)} />
)
