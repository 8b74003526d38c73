import { type KeyboardEvent, useCallback, useMemo } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { deskThreadsOf } from '../../chat/desks'
import { teamPanelOf } from '../../teamHub/state/teamPanel'
import { useStableCallback, WindowedList } from '../../ui'
import { useChatStatuses } from '../chatStatus/chatStatus'
import { isOffered } from '../launchers/offeredViews'
import { useNamedChats } from '../tabs/tabNames'
import { usePlace, useWorkbench } from '../workbench/useWorkbench'
import { ChatRow } from './ChatRow'
import { ProjectRow } from './ProjectRow'
import { type DropTarget, orderAfterDrop } from './projectOrder'
import { SidebarSectionHeader } from './SidebarSectionHeader'
import { type SidebarRow, sidebarRows } from './sidebarRows'
import { sidebarTreeOf } from './sidebarTree'
import { useProjectDrag } from './useProjectDrag'

const idOf = ({ id }: SidebarRow) => id
const guessHeight = ({ kind }: SidebarRow) => (kind === 'project' ? 32 : 28)
const STEPS: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 }

/** The person's projects, each with its team, features and chats. */
export function ProjectTree() {
  const workbench = useWorkbench()
  const { chats, navigation, projects, slots } = workbench
  const tree = sidebarTreeOf(workbench)
  const list = useStore(projects.state, state => state.list)
  const { branches, renamingId, menu } = useStore(tree.state)
  const threadsByProject = useNamedChats()
  const teams = useStore(
    teamPanelOf(workbench).state,
    useShallow(({ teamByProject, rosterFailedByProject }) => ({ teamByProject, rosterFailedByProject })),
  )
  const activeProjectId = usePlace(place => place.projectId)
  const activeThreadId = usePlace(place => (place.mainView === 'chat' ? place.threadId : ''))
  const statuses = useChatStatuses()
  const expectsTeam = isOffered(slots, 'teamChat')
  const rowsWith = useCallback(
    (activeThreadId: string) =>
      sidebarRows({
        projects: list ?? [],
        branches,
        threadsByProject,
        ...teams,
        activeThreadId,
        expectsTeam,
      }),
    [list, branches, threadsByProject, teams, expectsTeam],
  )
  const listed = useMemo(() => rowsWith(''), [rowsWith])
  // The rows stay the very same while the person goes from one listed chat to another.
  const rows = useMemo(() => {
    const isListed = listed.some(row => row.kind === 'chat' && row.chat.id === activeThreadId)
    return isListed || !activeThreadId ? listed : rowsWith(activeThreadId)
  }, [listed, rowsWith, activeThreadId])

  const ids = () => list?.map(({ id }) => id) ?? []
  const move = (projectId: string, target: DropTarget) =>
    tree.attempt(projects.reorder(orderAfterDrop(ids(), projectId, target)))
  const { drag, onPointerDown } = useProjectDrag(useStableCallback(move))

  /** The arrows lead from row to row; with Option they move a project. */
  function onKeyDown(event: KeyboardEvent): void {
    const step = STEPS[event.key]
    const row = (event.target as Element).closest<HTMLElement>('[data-row]')
    if (!step || !row || event.target instanceof HTMLInputElement) return
    event.preventDefault()
    if (event.altKey) {
      const at = ids().indexOf(row.dataset.row!)
      const targetId = at >= 0 && ids()[at + step]
      if (targetId) move(row.dataset.row!, { targetId, position: step < 0 ? 'before' : 'after' })
      return
    }
    const stops = [...event.currentTarget.querySelectorAll<HTMLElement>('.frame-row-main')]
    stops[stops.findIndex(stop => row.contains(stop)) + step]?.focus()
  }

  function pick(projectId: string, kind: 'member' | 'feature', slug: string): void {
    if (kind === 'feature') void deskThreadsOf(workbench).openFeatureDeskChat(projectId, slug)
    else if (expectsTeam) navigation.go({ mainView: 'teamChat', projectId, threadId: '', memberSlug: slug })
    else void deskThreadsOf(workbench).showMemberDesk(projectId, slug)
  }

  function renderRow(row: SidebarRow) {
    const { projectId } = row
    switch (row.kind) {
      case 'project':
        return (
          <ProjectRow
            project={row.project}
            isExpanded={row.isExpanded}
            isActive={projectId === activeProjectId}
            isRenaming={projectId === renamingId}
            hasMenu={menu?.projectId === projectId && !menu.chat}
            isDragged={drag?.projectId === projectId}
            drop={drag?.target?.targetId === projectId ? drag.target.position : undefined}
          />
        )
      case 'chat':
        return (
          <ChatRow
            chat={row.chat}
            status={statuses[row.chat.id]}
            isActive={row.chat.id === activeThreadId}
            hasMenu={menu?.chat?.id === row.chat.id}
          />
        )
      case 'section':
        return (
          <SidebarSectionHeader
            label={row.section}
            expanded={row.isExpanded}
            count={row.count}
            onToggle={() => tree.toggleSection(projectId, row.section)}
            {...(row.section === 'Chats' && { addTitle: 'New chat', onAdd: () => chats.newChat(projectId) })}
          />
        )
      case 'member':
      case 'feature':
        return (
          <PlainRow
            label={row.label}
            tooltip={row.tooltip}
            onClick={() => pick(projectId, row.kind, row.slug)}
          />
        )
      case 'more':
        return <PlainRow isQuiet label="Show more" onClick={() => tree.showMore(projectId)} />
      case 'retry':
        return (
          <PlainRow
            isQuiet
            label="Can’t be read. Try again"
            tooltip={branches[projectId]?.failure}
            onClick={() => tree.read(projectId)}
          />
        )
      case 'note':
        return <p className="frame-row-note">{row.text}</p>
    }
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the rows in it are what is pressed
    <div
      className="frame-tree"
      data-dragging={drag && ''}
      onPointerDown={onPointerDown}
      onKeyDown={onKeyDown}
    >
      <WindowedList
        label="Projects"
        items={rows}
        idOf={idOf}
        guessHeight={guessHeight}
        renderRow={renderRow}
      />
    </div>
  )
}

const PlainRow = (row: { label: string; tooltip?: string; isQuiet?: boolean; onClick: () => void }) => (
  <div className="frame-row" data-nested="" data-quiet={row.isQuiet}>
    <button type="button" className="frame-row-main" title={row.tooltip} onClick={row.onClick}>
      <span className="frame-row-label">{row.label}</span>
    </button>
  </div>
)
