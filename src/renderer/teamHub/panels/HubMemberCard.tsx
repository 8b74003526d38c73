import { loopStageLabel, type TeamHubGoalPacket, type TeamHubRoom } from '../../../lib/teamHub/model'
import { Button } from '../../ui'
import { ToneChip } from '../board/marks'

interface HubMemberCardProps {
  room: TeamHubRoom
  /** A goal that the room's actor owns. */
  packet?: TeamHubGoalPacket
  onOpen(): void
  /** Given while one of its runs is going. */
  onPause?(): void
}

/** All that the model says of a room. */
export function HubMemberCard({ room, packet, onOpen, onPause }: HubMemberCardProps) {
  const { pulse, loopReadiness } = room
  const fields = {
    Role: pulse.roleLine,
    'Long-term goal': pulse.longTermGoalLine,
    'Current work': pulse.currentWorkLine,
    'Next move': pulse.nextMoveLine,
    Unlocks: pulse.unlockLine,
    'Proof status': pulse.proofLine,
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: it holds buttons of its own
    <div
      role="button"
      tabIndex={0}
      className="team-hub-card"
      data-team-hub-perfect-member-card={room.actorId}
      data-team-hub-loop-readiness={loopReadiness.state}
      data-team-hub-member-source={room.source}
      data-team-hub-member-needs-user={pulse.needsUser ? 'yes' : 'no'}
      onClick={({ target }) => (target as Element).closest('button') || onOpen()}
      onKeyDown={event => {
        if (event.target !== event.currentTarget || !['Enter', ' '].includes(event.key)) return
        event.preventDefault()
        onOpen()
      }}
    >
      <span className="team-hub-spread">
        <strong>{room.label}</strong>
        <ToneChip label={loopReadiness.label} tone={room.attention === 'needs_judgment' ? 'warm' : 'quiet'} />
      </span>
      <span>{packet ? `${loopStageLabel(packet.loopStage)} · ${packet.decisionLine}` : room.quickLine}</span>
      {room.detail && <small>{room.detail}</small>}
      <dl className="team-hub-facts">
        {Object.entries(fields).map(([label, value]) => (
          <div key={label} data-team-hub-member-field={label.toLowerCase().replace(/[^a-z]+/g, '-')}>
            <dt>{label}</dt>
            <dd>{withoutLabel(value)}</dd>
          </div>
        ))}
      </dl>
      <span className="team-hub-spread">
        <small data-tone={pulse.needsUser ? 'accent' : undefined}>
          Needs you: {pulse.needsUser ? 'yes' : 'no'}
        </small>
        <Button size="small" onClick={onOpen}>
          Open
        </Button>
        <Button size="small" disabled={!onPause} onClick={onPause}>
          Pause
        </Button>
      </span>
    </div>
  )
}

/** Lines of the model begin with their field's name. */
const withoutLabel = (line: string) =>
  line.replace(/^(?:Role|Long-term goal|Current work|Next move|Unlocks?|Proof status): /, '')
