import { Activity, Search, UserPlus } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { SidebarNavRow, useActiveProject, useWorkbench } from '../../frame'
import { activeRosterFailed, teamPanelOf } from '../../teamHub/state/teamPanel'
import { Button, TextField } from '../../ui'
import { useLocalWorld } from '../../world/useLocalWorld'
import { WorldNavRow } from '../../world/WorldNavRow'
import { ArchivedTeammates } from '../dashboard/ArchivedTeammates'
import { TeamSuggestionCard } from '../hiring/TeamSuggestionCard'
import { useHire } from '../hiring/useHire'
import { HomePlayerOffer } from '../homePlayer/HomePlayerCard'
import { teamScreenOf } from '../teamScreen'
import { LiveWork } from '../work/LiveWork'
import { ChatSearchResults } from './ChatSearchResults'
import { optionListKeyDown } from './optionListKeyDown'
import { RosterList } from './RosterList'
import './roster.css'
import { TeamNotice } from './TeamNotice'
import { useRosterRows } from './useRosterRows'

/** Who is on the team, what they are doing, and ways to hire, restore and delete. */
export function RosterSidebar() {
  const project = useActiveProject()
  return project && <Roster key={project.id} projectId={project.id} projectPath={project.path} />
}

function Roster({ projectId, projectPath }: { projectId: string; projectPath?: string }) {
  const workbench = useWorkbench()
  const panel = teamPanelOf(workbench)
  const screen = teamScreenOf(workbench)
  const rows = useRosterRows(projectId)
  const hasFailed = useStore(panel.state, state => activeRosterFailed(state, projectId))
  const isRead = useStore(panel.state, state => !projectPath || projectId in state.teamByProject)
  const showsAllWork = useStore(screen.state, state => state.showsAllWork)
  const isWorldOpen = useLocalWorld() !== undefined
  const [typed, setTyped] = useState('')
  const hire = useHire(projectId)
  const { box, viewport, measure } = useViewport()
  const query = typed.trim().toLowerCase()
  const found = query
    ? rows.filter(({ name, role }) => `${name} ${role}`.toLowerCase().includes(query))
    : rows

  function review(slug: string): void {
    screen.showMember(projectId, slug)
    screen.setDashboardOpen(true)
  }

  return (
    <div className="members-roster">
      <div className="frame-sidebar-nav">
        <SidebarNavRow
          icon={<Activity />}
          label="All work"
          navKey="all-work"
          // The world lies over it.
          active={showsAllWork && !isWorldOpen}
          uncovers
          onClick={screen.showAllWork}
        />
        <WorldNavRow />
        <SidebarNavRow
          icon={<UserPlus />}
          label="New teammate"
          navKey="new-teammate"
          onClick={() => workbench.dialogs.open('newTeammate')}
        />
      </div>
      <search onKeyDown={optionListKeyDown}>
        <TextField
          hidesLabel
          label="Search teammates and chats"
          placeholder="Search"
          icon={<Search />}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
          onKeyDown={({ key }) => key === 'Escape' && setTyped('')}
        />
        <div ref={box} className="members-roster-list" onScroll={measure}>
          <RosterList projectId={projectId} rows={found} viewport={viewport} />
          {hasFailed && (
            <p role="alert">
              The team could not be read.{' '}
              <Button size="small" onClick={panel.retryActiveRoster}>
                Try again
              </Button>
            </p>
          )}
          {!hasFailed && !isRead && <p role="status">Loading the team…</p>}
          {isRead && !query && rows.length === 1 && (
            <p>No teammates yet. Hire one for a job that keeps coming back.</p>
          )}
          {query ? (
            <ChatSearchResults
              query={typed}
              memberNameBySlug={new Map(rows.map(({ slug, name }) => [slug, name]))}
              onOpen={hit => screen.showChat(hit.projectId, hit.threadId, hit.teamMember)}
            />
          ) : (
            <ArchivedTeammates projectId={projectId} />
          )}
          {/* These cards scroll with the team, or they would fill a low window. */}
          <div hidden={query !== ''}>
            {/* It reads the whole team and a month of chats, which the roster shouldn't wait behind. */}
            {projectPath && isRead && (
              <TeamSuggestionCard projectPath={projectPath} onHire={hire} onReview={review} />
            )}
            <HomePlayerOffer projectId={projectId} />
          </div>
        </div>
      </search>
      <LiveWork projectId={projectId} members={rows} />
      <TeamNotice />
    </div>
  )
}

function useViewport() {
  const box = useRef<HTMLDivElement>(null)
  // Until it is measured, the list counts as high as the window.
  const [viewport, setViewport] = useState({ scrollTop: 0, height: innerHeight })
  const [measure] = useState(() => () => {
    if (box.current) setViewport({ scrollTop: box.current.scrollTop, height: box.current.clientHeight })
  })
  useEffect(() => {
    const observer = new ResizeObserver(measure)
    observer.observe(box.current!)
    return () => observer.disconnect()
  }, [measure])
  return { box, viewport, measure }
}
