import { Archive, MessageSquare, SquarePen, TextSearch } from 'lucide-react'
import { type ReactNode, useMemo } from 'react'
import { useStore } from 'zustand'
import type { ChatSearchMatch } from '../../../types'
import { ProjectKindIcon } from '../../projects/ProjectKindIcon'
import type { SearchListEntry } from '../../ui'
import { offeredViews } from '../launchers/offeredViews'
import { shortcut } from '../navigation/shortcutNames'
import { givenNameOf, useNamedChats } from '../tabs/tabNames'
import { useWorkbench } from '../workbench/useWorkbench'
import type { Workbench } from '../workbench/workbench'
import { rankCommandItems } from './rankCommands'

const MOST_OF_A_GROUP = 6
const chatIcon = <MessageSquare />

/** What matches by its name, then the chats in which the words were said. */
export function usePaletteEntries(query: string, hits: readonly ChatSearchMatch[]): SearchListEntry[] {
  const workbench = useWorkbench()
  const { listActions } = workbench
  const projects = useStore(workbench.projects.state, state => state.list)
  const threadsByProject = useNamedChats()
  const projectNames = useMemo(() => new Map(projects?.map(({ id, name }) => [id, name])), [projects])
  const isSearching = query.trim() !== ''

  const all = useMemo(() => {
    const chats = [...projectNames.keys()]
      .flatMap(projectId => threadsByProject[projectId] ?? [])
      // The search in chats finds archived ones, but doesn't know the names of tabs.
      .filter(({ id, projectId, archivedAt }) => !archivedAt || (isSearching && givenNameOf(projectId, id)))
      .sort((one, other) => other.updatedAt - one.updatedAt)
      .map(({ id, projectId, title, archivedAt }) => ({
        id: `chat:${projectId}:${id}`,
        group: 'Chats',
        label: title,
        detail: chatDetail(projectNames.get(projectId), archivedAt),
        icon: archivedAt ? <Archive /> : chatIcon,
        run: () => listActions.openChat(projectId, id),
      }))
    const folders = (projects ?? []).map(project => ({
      id: `project:${project.id}`,
      group: 'Projects',
      label: project.name,
      icon: <ProjectKindIcon project={project} />,
      run: () => listActions.openProject(project.id),
    }))
    return [...chats, ...actionsOf(workbench), ...folders]
  }, [workbench, listActions, projects, projectNames, threadsByProject, isSearching])

  const named = useMemo(() => {
    const ranked = rankCommandItems<SearchListEntry>(all, query)
    // Groups stand together, so an entry is beyond the first few when the one that far above it is of its group.
    return ranked.filter(
      ({ group }, at) => group === 'Actions' || ranked[at - MOST_OF_A_GROUP]?.group !== group,
    )
  }, [all, query])

  // The chats of a removed project stay on the disk.
  const said = hits
    .filter(({ projectId }) => projectNames.has(projectId))
    .map(hit => ({ hit, name: givenNameOf(hit.projectId, hit.threadId) }))
    .map(({ hit, name }) => ({
      id: `chat:${hit.projectId}:${hit.threadId}`,
      group: 'Found in chats',
      label: name || hit.title,
      detail: chatDetail(projectNames.get(hit.projectId), hit.archived),
      icon: hit.archived ? <Archive /> : <TextSearch />,
      excerpt: hit.role === 'title' && !name ? undefined : highlighted(hit),
      run: () => listActions.openChat(hit.projectId, hit.threadId),
    }))
  return [...named, ...said.filter(({ id }) => !named.some(entry => entry.id === id))]
}

function actionsOf(workbench: Workbench): SearchListEntry[] {
  const { chats, navigation, slots } = workbench
  const { projectId, mainView } = navigation.state.getState().place
  return [
    {
      label: 'New chat',
      icon: <SquarePen />,
      shortcut: shortcut('T'),
      run: () => void chats.newChat(projectId),
    },
    ...slots.commands.map(({ label, Icon, shortcut, run }) => ({
      label,
      icon: <Icon />,
      shortcut,
      run: () => run(workbench),
    })),
    ...offeredViews(slots)
      .filter(({ view }) => view !== mainView)
      .map(({ view, label, Icon }) => ({
        label: `Open ${label}`,
        icon: <Icon />,
        run: () => navigation.go({ mainView: view }),
      })),
  ].map(action => ({ ...action, id: `action:${action.label}`, group: 'Actions' }))
}

const chatDetail = (projectName: string | undefined, isArchived: unknown) =>
  [isArchived && 'Archived', projectName].filter(Boolean).join(' · ')

const highlighted = ({ snippet, highlights }: ChatSearchMatch): ReactNode[] => [
  ...highlights.flatMap(([start, end], at) => [
    snippet.slice(highlights[at - 1]?.[1] ?? 0, start),
    <mark key={start}>{snippet.slice(start, end)}</mark>,
  ]),
  snippet.slice(highlights.at(-1)?.[1] ?? 0),
]
