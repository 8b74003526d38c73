import { type Ref, useState } from 'react'
import type { CampaignDetail, CampaignRoster, TurnCard } from '../../../../types'
import { type Conversation, oneOnOneConversation } from '../dialogue/conversations'
import type { Campaigns } from '../model/campaigns'
import { CampaignFacts, CampaignMissions } from './CampaignFacts'
import { CampaignTeam } from './CampaignTeam'
import { EnginePickerSheet } from './EnginePickerSheet'
import { YourTurn } from './YourTurn'

export interface CampaignBoardProps {
  view: CampaignDetail
  roster?: CampaignRoster
  campaigns: Campaigns
  onConverse: (conversation: Conversation) => void
  turnRef: Ref<HTMLElement>
}

export function CampaignBoard({ view, roster, campaigns, onConverse, turnRef }: CampaignBoardProps) {
  const [pickingFor, setPickingFor] = useState<string>()
  const { id, live } = view

  async function answerCard(card: TurnCard, text: string) {
    const answer = await (card.kind === 'decide'
      ? campaigns.request('answer', { id, askId: card.askId, text })
      : campaigns.request('seen', { id, key: card.key }))
    if (answer.ok) await campaigns.readView()
    return answer
  }

  return (
    <div className="apps-zero-board">
      <YourTurn campaignId={view.campaign.id} cards={view.turn} onSend={answerCard} ref={turnRef} />
      <CampaignFacts campaign={view.campaign} />
      <CampaignTeam
        view={view}
        roster={roster}
        onTalk={slug => onConverse(oneOnOneConversation(slug))}
        onPickEngine={setPickingFor}
      />
      <CampaignMissions view={view} />
      {live.length > 0 && (
        <section aria-label="Live">
          <h3>Live</h3>
          <pre>{live.join('\n')}</pre>
        </section>
      )}
      {pickingFor && (
        <EnginePickerSheet
          slug={pickingFor}
          roster={roster}
          onPick={(engine, model) => campaigns.setMember(pickingFor, engine, model)}
          onClose={() => setPickingFor(undefined)}
        />
      )}
    </div>
  )
}
