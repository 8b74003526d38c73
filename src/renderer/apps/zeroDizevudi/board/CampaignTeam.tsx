import { useState } from 'react'
import { isRunning, nameOf, partyOf } from '../../../../lib/apps/zeroDizevudi/words'
import type { CampaignDetail, CampaignRoster } from '../../../../types'
import { Button } from '../../../ui'
import { asLabel } from '../model/wording'

export interface CampaignTeamProps {
  view: CampaignDetail
  roster?: CampaignRoster
  onTalk: (slug: string) => void
  onPickEngine: (slug: string) => void
}

const OTHERS_SHOWN = 3

export function CampaignTeam({ view: { campaign, team }, roster, onTalk, onPickEngine }: CampaignTeamProps) {
  const [isExpanded, setExpanded] = useState(false)
  const party = partyOf(campaign)
  const isLead = (slug: string) => slug === campaign.owner
  const onCampaign = party.map(
    slug =>
      team.find(member => member.slug === slug) ?? {
        slug,
        role: isLead(slug) ? 'Leads this campaign' : 'On this campaign',
        about: '',
      },
  )
  const others = team.filter(({ slug }) => !party.includes(slug))
  const count = onCampaign.length + others.length

  function tagOf(slug: string) {
    if (campaign.missions.some(mission => isRunning(mission) && mission.member === slug)) return 'Working'
    return isLead(slug) ? 'Lead' : party.includes(slug) && 'On it'
  }

  return (
    <section className="apps-zero-team" aria-label="Team">
      <h3>Team · {count}</h3>
      {[...onCampaign, ...(isExpanded ? others : others.slice(0, OTHERS_SHOWN))].map(
        ({ slug, role, about }) => (
          <div key={slug}>
            <button type="button" className="apps-zero-member" title={about} onClick={() => onTalk(slug)}>
              <span>
                <b>
                  {isLead(slug) && '★ '}
                  {nameOf(slug)}
                </b>
                {tagOf(slug) && (
                  <span
                    className="apps-zero-badge"
                    data-state={tagOf(slug) === 'Working' ? 'running' : undefined}
                  >
                    {tagOf(slug)}
                  </span>
                )}
              </span>
              <small>{asLabel(role)}</small>
            </button>
            <button
              type="button"
              className="apps-zero-engine"
              aria-label={`Engine for ${nameOf(slug)}: ${engineLabel(roster, slug)}`}
              title={engineLabel(roster, slug)}
              data-vr-engine-for={slug}
              data-set={roster?.team.find(row => row.slug === slug)?.set || undefined}
              onClick={() => onPickEngine(slug)}
            >
              <span>{engineLabel(roster, slug)}</span> ▾
            </button>
          </div>
        ),
      )}
      {others.length > OTHERS_SHOWN && (
        <Button look="quiet" size="small" onClick={() => setExpanded(!isExpanded)}>
          {isExpanded ? 'Show less' : `Show all ${count}`}
        </Button>
      )}
    </section>
  )
}

function engineLabel(roster: CampaignRoster | undefined, slug: string): string {
  const row = roster?.team.find(row => row.slug === slug)
  if (!row) return 'Engine'
  if (row.engine === null) return 'Default'
  const label = roster?.engines.find(({ id }) => id === row.engine)?.label || row.engine || 'Auto'
  return [label, row.model, !row.set && 'default'].filter(Boolean).join(' · ')
}
