/** The project's members, with the search and the choice of layout, and an invitation while there are none. */
import { ChevronDown, Search, Users } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { teamHubRoomMatchesMemberSearch } from '../../../lib/teamHub/model'
import { useWorkbench } from '../../frame'
import {
  Button,
  EmptyState,
  lazyView,
  Menu,
  MenuChoice,
  MenuChoices,
  SectionLoading,
  TextField,
} from '../../ui'
import { windowStorage } from '../../windowStorage'
import { TeamBatchControls } from '../controls/TeamBatchControls'
import { activeRosterFailed, teamPanelOf } from '../state/teamPanel'
import type { Hub } from '../useHub'
import { TeamHubLayoutView } from './layouts'
import type { MemberTableProps } from './MemberTable'

const LAYOUT_KEY = 'tarquen:team-hub-layout:v1'
const LAYOUT_NAMES = {
  list: 'List',
  board: 'Board',
  org: 'Cards',
  chart: 'Org chart',
  terminal: 'Terminal',
  bridge: 'Bridge',
  game: 'Line-up',
}

const TeamOrgChart = lazyView(async () => (await import('../org/TeamOrgChart')).TeamOrgChart)

interface MembersProps extends Omit<MemberTableProps, 'rows'> {
  hub: Hub
  onOpenMember(actorId: string): void
  onHire(): void
}

export function Members({ hub, onOpenMember, onHire, ...table }: MembersProps) {
  const { controls, selectedActorId, selectedDetail } = table
  const panel = teamPanelOf(useWorkbench())
  const hasFailed = useStore(panel.state, state => activeRosterFailed(state, hub.project.id))
  const isLoopPaused = useStore(panel.state, state => state.loopControl?.paused === true)
  const [query, setQuery] = useState('')
  const [mode, setMode] = useState(
    () => Object.keys(LAYOUT_NAMES).find(name => name === windowStorage.read(LAYOUT_KEY)) ?? 'list',
  )
  useEffect(() => controls.pruneReviews(hub.rows), [controls, hub.rows])

  const found = new Set(
    hub.model.rooms.filter(room => teamHubRoomMatchesMemberSearch(room, query)).map(room => room.actorId),
  )
  const rows = hub.rows.filter(row => found.has(row.actorId))
  const isDetailInTable = mode === 'list' && found.has(selectedActorId ?? '')

  function chooseLayout(chosen: string): void {
    setMode(chosen)
    windowStorage.write(LAYOUT_KEY, chosen)
  }

  function list() {
    if (hasFailed)
      return (
        <EmptyState
          isFailure
          title="Could not read the team"
          action={<Button onClick={panel.retryActiveRoster}>Try again</Button>}
        >
          Check that the project's folder is still there.
        </EmptyState>
      )
    if (!hub.team) return <SectionLoading />
    if (hub.rows.length === 0)
      return (
        <EmptyState
          icon={<Users />}
          title="No members yet"
          action={
            <Button look="primary" onClick={onHire}>
              Hire a teammate
            </Button>
          }
        >
          Say in a sentence what you want off your plate, and you get a teammate for it.
        </EmptyState>
      )
    if (rows.length === 0)
      return (
        <EmptyState
          title="Nobody matches that"
          action={<Button onClick={() => setQuery('')}>Show everyone</Button>}
        />
      )
    if (mode === 'chart')
      return <TeamOrgChart project={hub.project} team={hub.team} rows={rows} onOpenMember={onOpenMember} />
    return <TeamHubLayoutView mode={mode} rows={rows} {...table} />
  }

  return (
    <section className="team-hub-members" aria-label="Members" data-team-hub-members="true">
      <header hidden={hub.rows.length === 0}>
        <h2>
          Members <small>{hub.team?.length}</small>
        </h2>
        <TextField
          label="Search members"
          hidesLabel
          icon={<Search />}
          placeholder="Search"
          value={query}
          data-team-hub-member-search="true"
          onChange={({ target }) => setQuery(target.value)}
          onKeyDown={({ key }) => key === 'Escape' && setQuery('')}
        />
        <Menu
          align="end"
          trigger={
            <Button look="quiet" icon={<ChevronDown />}>
              Team view
            </Button>
          }
        >
          <MenuChoices value={mode} onChange={chooseLayout}>
            {Object.entries(LAYOUT_NAMES).map(([value, name]) => (
              <MenuChoice key={value} value={value}>
                {name}
              </MenuChoice>
            ))}
          </MenuChoices>
        </Menu>
      </header>
      {list()}
      {!isDetailInTable && selectedDetail}
      <TeamBatchControls rows={rows} controls={controls} isLoopPaused={isLoopPaused} />
    </section>
  )
}
