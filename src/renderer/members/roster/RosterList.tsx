import { Fragment, useState } from 'react'
import { useStore } from 'zustand'
import { deskThreadsOf } from '../../chat/desks'
import { useChatState } from '../../chat/model'
import { showsChat, useActiveProject, usePlace, useWorkbench } from '../../frame'
import { useChatStatuses } from '../../frame/chatStatus/chatStatus'
import { useStableCallback } from '../../ui'
import { useLocalWorld } from '../../world/useLocalWorld'
import { isDashboardOpen, teamScreenOf } from '../teamScreen'
import { MemberConversationList } from './MemberConversationList'
import { MemberRow } from './MemberRow'
import { ROLE_IN_SETUP } from './presence'
import type { RosterRow } from './rosterRows'
import { usefulRunsLine, useWeeksOfRuns } from './usefulRuns'
import { useMemberChatLists } from './useMemberChatLists'
import { ROW_HEIGHT, windowRosterSections } from './windowRosterSections'

const RECENT_CHATS = 3
const CHAT_HEIGHT = 28

export interface RosterListProps {
  projectId: string
  rows: readonly RosterRow[]
  viewport: { scrollTop: number; height: number }
}

/** The teammates, and under the selected one the chats that the person has with it. */
export function RosterList({ projectId, rows, viewport }: RosterListProps) {
  const workbench = useWorkbench()
  const screen = teamScreenOf(workbench)
  const threadId = usePlace(place => (showsChat(place.mainView) ? place.threadId : ''))
  const ofChat = useChatState(state => state.contextByThread[threadId]?.teamMember)
  const ofRoom = usePlace(place => place.mainView === 'teamChat' && place.memberSlug)
  const showsAllWork = useStore(screen.state, state => state.showsAllWork)
  // The world lies over the chat, so whoever is pressed must be shown first.
  const isWorldOpen = useLocalWorld() !== undefined
  const selected = !showsAllWork && !isWorldOpen && (ofRoom || ofChat)
  const hasDashboard = useStore(screen.state, isDashboardOpen)
  const statuses = useChatStatuses()
  const weeks = useWeeksOfRuns(useActiveProject()?.path)
  const chatLists = useMemberChatLists(projectId, rows)
  const [list, setList] = useState<{ slug: string; form: 'all' | 'closed' }>()
  const form = list && list.slug === selected ? list.form : 'recent'
  const chatsUnder = (slug: string) => (slug === selected && form !== 'closed' && chatLists.get(slug)) || []

  const select = useStableCallback((slug: string) => {
    setList(undefined)
    screen.showMember(projectId, slug)
  })
  const newChat = useStableCallback((slug: string) => {
    setList(undefined)
    deskThreadsOf(workbench).openMemberChatTab(projectId, slug)
  })
  const toggleDashboard = useStableCallback((slug: string) => {
    if (slug !== selected) select(slug)
    screen.setDashboardOpen(slug !== selected || !hasDashboard)
  })
  function collapse(slug: string): void {
    document.getElementById(`chats-with-${slug}`)?.previousElementSibling?.querySelector('button')?.focus()
    setList({ slug, form: 'closed' })
  }

  const sections = [
    { title: 'Team', members: rows.filter(({ role }) => role !== ROLE_IN_SETUP) },
    { title: 'In setup', members: rows.filter(({ role }) => role === ROLE_IN_SETUP) },
  ].filter(({ members }) => members.length > 0)
  const heightOf = (_: unknown, { slug }: RosterRow) => {
    const { length } = chatsUnder(slug)
    return ROW_HEIGHT + (length && CHAT_HEIGHT * (1 + Math.min(length, RECENT_CHATS + 1)))
  }
  return windowRosterSections(sections, viewport, heightOf).map(({ title, members, topPad, bottomPad }) => (
    <section key={title} aria-label={title}>
      <h3>{title}</h3>
      <div style={{ paddingTop: topPad, paddingBottom: bottomPad }}>
        {members.map(row => {
          const { slug, name, deskId } = row
          const chats = chatsUnder(slug)
          return (
            <Fragment key={slug}>
              <MemberRow
                row={row}
                isSelected={slug === selected}
                isDashboardOpen={slug === selected && hasDashboard}
                isUnread={slug !== selected && statuses[deskId] === 'finished' && row.preview !== ''}
                usefulRuns={usefulRunsLine(weeks?.[slug])}
                onSelect={select}
                onNewChat={newChat}
                onToggleDashboard={toggleDashboard}
              />
              {chats.length > 0 && (
                <MemberConversationList
                  id={`chats-with-${slug}`}
                  memberName={name}
                  chats={chats}
                  recent={chats.slice(0, RECENT_CHATS)}
                  all={form === 'all'}
                  currentId={ofRoom ? '' : threadId}
                  onChoose={id =>
                    id ? screen.showChat(projectId, id, slug) : screen.showMember(projectId, slug)
                  }
                  onViewAll={() => setList({ slug, form: 'all' })}
                  onCollapse={() => collapse(slug)}
                />
              )}
            </Fragment>
          )
        })}
      </div>
    </section>
  ))
}
