/** Each member's latest word: as the team's channel has it, and as a tile for each room. */
import { count, firstBy, groupBy, sortedBy } from '../../../lib/base/lists'
import { pluralize } from '../../../lib/base/text/pluralize'
import type { TeamHubSimState } from '../../../lib/teamHub/model'
import { joinParts } from '../../../lib/teamHub/model/shared/text'
import type { ProjectMemberLoopStatus, ThreadSummary } from '../../../types'
import { Button } from '../../ui'
import { Fold, Section, StateBadge } from '../board/marks'
import { humanizeWorkLine } from '../board/workLines'
import { isAwake } from '../controls/boardControls'
import { formatPulseAge } from '../pulse/pulseAge'
import { parseActorId } from '../state/actorId'
import type { Hub } from '../useHub'

const FEED_ITEMS = 8

interface MemberActivityItem
  extends Partial<Pick<ProjectMemberLoopStatus, 'receiptPath' | 'tuskelEvent' | 'tuskelFeedPath'>> {
  actorId: string
  label: string
  state: TeamHubSimState
  awake: boolean
  line: string
  latestThread?: Pick<ThreadSummary, 'title' | 'updatedAt'>
  threadCount: number
  /** 0 when nothing is known. */
  latestActivityAt: number
}

interface ActivityProps {
  items: readonly MemberActivityItem[]
  onOpenMember(actorId: string): void
}

/** One for each member, the newest first. */
export function memberActivityItems(
  { rows, model }: Hub,
  threads: readonly ThreadSummary[],
  awake: ReadonlySet<string>,
): MemberActivityItem[] {
  const loops = new Map(model.actors.map(({ id, loopStatus }) => [id, loopStatus]))
  // Grouped once: there may be a hundred members, and thousands of chats.
  const chats = groupBy(
    threads.filter(chat => !chat.archivedAt && chat.messageCount !== 0),
    chat => chat.nuvroContext?.teamMember ?? '',
  )
  const items = rows
    .filter(row => row.actorKind === 'member')
    .map(row => {
      const { receiptPath, tuskelEvent, tuskelFeedPath, lastWakeAt } = loops.get(row.actorId) ?? {}
      const own = chats.get(parseActorId(row.actorId).slug) ?? []
      const latestThread = firstBy(own, thread => -thread.updatedAt)
      const times = [tuskelEvent?.created_at, lastWakeAt].map(time => Date.parse(time ?? '') || 0)
      return {
        actorId: row.actorId,
        label: row.member,
        state: row.state,
        awake: isAwake(row, awake),
        line: row.now,
        latestThread,
        threadCount: own.length,
        latestActivityAt: Math.max(...times, latestThread?.updatedAt ?? 0),
        receiptPath,
        tuskelEvent,
        tuskelFeedPath,
      }
    })
  return sortedBy(items, item => -item.latestActivityAt)
}

export function ChannelFeed({ items, onOpenMember }: ActivityProps) {
  if (items.length === 0) return null
  return (
    <Fold
      title={`Tuskel · ${pluralize(items.length, 'member update')}`}
      note={awakeNote(items)}
      data-team-hub-channel-feed="tuskel"
      data-team-hub-channel-feed-count={items.length}
    >
      <div className="team-hub-feed">
        {items.slice(0, FEED_ITEMS).map(({ tuskelEvent: event, latestActivityAt: at, ...item }) => (
          <button
            key={item.actorId}
            type="button"
            className="team-hub-item"
            data-team-hub-channel-feed-item={item.actorId}
            data-team-hub-channel-feed-awake={String(item.awake)}
            data-team-hub-channel-feed-updated-at={at || ''}
            data-team-hub-channel-feed-receipt={item.receiptPath ?? ''}
            data-team-hub-channel-feed-tuskel-event={event?.id ?? ''}
            data-team-hub-channel-feed-tuskel-feed={item.tuskelFeedPath ?? ''}
            onClick={() => onOpenMember(item.actorId)}
          >
            <Words
              {...item}
              line={event?.content || item.latestThread?.title || item.line}
              meta={joinParts([
                event ? `Tuskel ${event.kind || 'post'}` : pluralize(item.threadCount, 'chat'),
                at > 0 && formatPulseAge(at),
              ])}
            />
          </button>
        ))}
      </div>
    </Fold>
  )
}

interface RoomActivityProps extends ActivityProps {
  wakeLabel?: string
  onWakeMember(actorId: string): void
  onStopWork(actorId: string): void
}

export function RoomActivity({
  items,
  wakeLabel,
  onOpenMember,
  onWakeMember,
  onStopWork,
}: RoomActivityProps) {
  if (items.length === 0) return null
  return (
    <Section
      title="Room activity"
      note={awakeNote(items)}
      data-team-hub-member-room-activity="true"
      data-team-hub-member-room-activity-count={items.length}
    >
      <div className="team-hub-tiles">
        {items.map(({ actorId, awake, latestThread, threadCount, ...item }) => (
          <div key={actorId} className="team-hub-with-action">
            <button
              type="button"
              className="team-hub-item"
              data-team-hub-member-room-activity-item={actorId}
              data-team-hub-member-room-awake={String(awake)}
              data-team-hub-member-room-thread-count={threadCount}
              onClick={() => onOpenMember(actorId)}
            >
              <Words
                {...item}
                line={latestThread?.title || item.line}
                meta={joinParts([
                  pluralize(threadCount, 'chat'),
                  latestThread && formatPulseAge(latestThread.updatedAt),
                ])}
              />
            </button>
            <Button
              size="small"
              title={awake ? `Sleep ${item.label}` : `Wake ${item.label} for ${wakeLabel || 'this run'}`}
              data-team-hub-member-room-wake-action={awake ? 'sleep' : 'wake'}
              data-team-hub-member-id={actorId}
              onClick={() => (awake ? onStopWork : onWakeMember)(actorId)}
            >
              {awake ? 'Sleep' : 'Wake'}
            </Button>
          </div>
        ))}
      </div>
    </Section>
  )
}

const Words = ({
  label,
  state,
  line,
  meta,
}: Pick<MemberActivityItem, 'label' | 'state' | 'line'> & { meta: string }) => (
  <span className="team-hub-stack">
    <span>
      <strong>{label}</strong> <StateBadge state={state} />
    </span>
    <span>{humanizeWorkLine(line)}</span>
    <small>{meta}</small>
  </span>
)

const awakeNote = (items: ActivityProps['items']) => (
  <span title="Awake are those who keep working by themselves">{count(items, item => item.awake)} awake</span>
)
