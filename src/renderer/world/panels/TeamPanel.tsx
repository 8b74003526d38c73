import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import type { WorldMember } from '../../../types'
import { Button } from '../../ui'
import { LONGEST_REQUEST } from '../model/featurePlaces'
import { labelOf, MEMBERS_PER_PAGE, memberDraftKey } from '../model/team'
import { claimedPlaces } from '../model/workBoard'
import { campaignStatus } from './HallPanel'
import { Portrait } from './Portrait'
import { ChatError, Note, type OfVisit, Pages, RequestField, Row, WhenRead } from './parts'

/** `present` are the slugs that the team chat shows as working, including those who reply in a chat. */
export function TeamPanel({ visit, present }: OfVisit & { present: readonly string[] }) {
  const { team, around } = visit
  const { roster, page, working, recentlyActive, campaigns, selected } = useStore(team.state)
  const claimed = claimedPlaces({ snapshot: useStore(visit.work.state, state => state.snapshot) })

  function activityOf(slug: string): string {
    if (working.has(slug)) return ['Working right now', working.get(slug)].filter(Boolean).join(': ')
    return recentlyActive.has(slug) || present.includes(slug) ? 'Recently active' : ''
  }

  return (
    <aside className="world-card world-team" aria-label="Team">
      <h2>Team</h2>
      <WhenRead
        reading={roster}
        loading="Loading the local team…"
        unavailable={
          <>
            The local team could not be read.{' '}
            <Button size="small" onClick={visit.reload}>
              Try again
            </Button>
          </>
        }
      >
        {({ members, incomplete }) => (
          <>
            {incomplete && <Note>Some member files could not be read.</Note>}
            {members.length === 0 && <Note>No team members</Note>}
            <Pages items={members} perPage={MEMBERS_PER_PAGE} page={page} onTurn={team.turnTo}>
              {member => (
                <Row
                  key={member.slug}
                  title={labelOf(member, members)}
                  picture={<Portrait slug={member.slug} />}
                  isSelected={member === selected}
                  onChoose={() => team.select(member)}
                >
                  {member.role && <p>{member.role}</p>}
                  {activityOf(member.slug) && <p data-active>{activityOf(member.slug)}</p>}
                  {claimed.some(({ claimedBy }) => claimedBy === member.slug) && <p>Claimed a task</p>}
                </Row>
              )}
            </Pages>
          </>
        )}
      </WhenRead>
      {selected && <SelectedMember key={selected.slug} visit={visit} member={selected} />}
      {campaigns.length > 0 && (
        <section>
          <h2>Campaigns</h2>
          <ul className="world-rows">
            {campaigns.map(campaign => (
              <Row
                key={campaign.id}
                title={campaign.title}
                onChoose={() => around.show({ kind: 'hall', id: campaign.id })}
              >
                <p>{campaignStatus(campaign)}</p>
              </Row>
            ))}
          </ul>
        </section>
      )}
    </aside>
  )
}

function SelectedMember({ visit, member }: OfVisit & { member: WorldMember }) {
  const { team } = visit
  const { profile, context } = useStore(team.state)
  const isOpening = useStore(visit.around.state, state => state.isOpeningChat)
  const section = useRef<HTMLElement>(null)
  useEffect(() => void section.current?.scrollIntoView({ block: 'nearest' }), [])
  return (
    <section ref={section} aria-label={member.name}>
      <h2>{member.name}</h2>
      <div className="world-line">
        <Button size="small" onClick={() => visit.talk.turnTo(member)}>
          Talk
        </Button>
        <Button size="small" onClick={() => team.readProfile(member)}>
          Profile
        </Button>
        <Button size="small" onClick={() => team.readContext(member)}>
          Context
        </Button>
      </div>
      <WhenRead reading={profile} loading="Reading the profile…" unavailable="The profile could not be read.">
        {({ description }) => <p>{description || 'No description yet.'}</p>}
      </WhenRead>
      <WhenRead reading={context} loading="Reading the context…" unavailable="The context could not be read.">
        {({ soul, mission, goals }) =>
          Object.entries({ Soul: soul, Mission: mission, Goals: goals }).map(([title, text]) => (
            <div key={title}>
              <h3>{title}</h3>
              {text ? <p className="world-text">{text}</p> : <p className="world-note">Not written yet.</p>}
            </div>
          ))
        }
      </WhenRead>
      <RequestField visit={visit} draftKey={memberDraftKey(member)} maxLength={LONGEST_REQUEST} />
      <div className="world-line">
        <Button size="small" busy={isOpening} onClick={() => team.open(member)}>
          Open chat
        </Button>
        <Button size="small" busy={isOpening} onClick={() => team.openWithRequest(member)}>
          Open with request
        </Button>
      </div>
      <ChatError visit={visit} />
    </section>
  )
}
