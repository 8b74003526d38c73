import { useMessages } from '../../chat/model'
import { usePlace, useWorkbench } from '../../frame'
import { Button } from '../../ui'
import type { OwnedChat } from '../room/forOwnedChats'
import { useRosterRows } from '../roster/useRosterRows'
import { teamScreenOf } from '../teamScreen'
import { recentWorkOf } from './recentWork'
import { useWorkFacts } from './useWorkFacts'
import { WorkLine } from './WorkLine'
import { roomWorkRows, type WorkRow } from './workRows'

const MOST_ROWS = 3

/** Over the composer of a desk: what goes on meanwhile, and what has come of work that was handed off here. */
export function RoomWork({ teamMember, ...chat }: OwnedChat) {
  const isDesk = usePlace(place => place.mainView === 'teamChat')
  return isDesk && teamMember && <Rows {...chat} slug={teamMember} />
}

function Rows({ projectId, threadId, slug }: OwnedChat & { slug: string }) {
  const workbench = useWorkbench()
  const screen = teamScreenOf(workbench)
  const facts = useWorkFacts(projectId, useRosterRows(projectId))
  const messages = useMessages(threadId) ?? []
  const rows = roomWorkRows({
    ...facts,
    messages,
    selectedSlug: slug,
    // A run with a live message in this chat needs no second line either.
    selectedReplying: facts.running.has(threadId) || messages.at(-1)?.pending === true,
    roomThreadId: threadId,
  })
  function open(row: WorkRow): void {
    if (row.seenKey) recentWorkOf(workbench).markSeen(row.seenKey)
    if (!row.threadId && row.slug === slug) screen.setDashboardOpen(true)
    else screen.showWork(projectId, row)
  }
  if (rows.length === 0) return null
  return (
    <section className="members-room-work" aria-label="Work">
      {rows.slice(0, MOST_ROWS).map(row => (
        <WorkLine
          key={row.key}
          state={row.state}
          who={row.who}
          what={(row.state !== 'running' && row.result) || row.what}
          startedAt={row.startedAt}
          onClick={() => open(row)}
        />
      ))}
      {rows.length > MOST_ROWS && (
        <Button look="quiet" size="small" onClick={screen.showAllWork}>
          {rows.length - MOST_ROWS} more
        </Button>
      )}
    </section>
  )
}
