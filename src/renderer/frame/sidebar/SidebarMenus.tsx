import {
  AppWindow,
  Archive,
  ArchiveRestore,
  Cloud,
  Columns2,
  Copy,
  FolderOpen,
  Pencil,
  Trash2,
  X,
} from 'lucide-react'
import { useEffect } from 'react'
import { useStore } from 'zustand'
import type { Project, ThreadSummary } from '../../../types'
import { useChatState, useIsRunning } from '../../chat/model'
import { canHoldCloudFolder, chooseCloudComputer } from '../../projects/cloudFolderChoice'
import { MenuAtPoint, MenuItem, MenuLine } from '../../ui'
import { machine } from '../../ui/machine'
import { usePlace, useWorkbench } from '../workbench/useWorkbench'
import { sidebarTreeOf } from './sidebarTree'

/** The menu of the project or chat for which the person has asked. */
export function SidebarMenus() {
  const workbench = useWorkbench()
  const tree = sidebarTreeOf(workbench)
  const menu = useStore(tree.state, state => state.menu)
  const project = useStore(workbench.projects.state, ({ list }) =>
    list?.find(({ id }) => id === menu?.projectId),
  )
  if (!menu || !project) return null
  const { chat, x, y } = menu
  return (
    <MenuAtPoint
      key={`${x} ${y}`}
      label={chat?.title ?? project.name}
      x={x}
      y={y}
      onClose={() => tree.state.setState({ menu: undefined })}
    >
      {chat ? <ChatContextMenu chat={chat} /> : <ProjectContextMenu project={project} />}
    </MenuAtPoint>
  )
}

function ProjectContextMenu({ project }: { project: Project }) {
  const workbench = useWorkbench()
  const tree = sidebarTreeOf(workbench)
  const { id, path } = project
  const showsArchived = useStore(tree.state, ({ branches }) => branches[id]?.showsArchived)
  const archived = useChatState(state => state.threadsByProject[id]?.filter(chat => chat.archivedAt).length)
  useEffect(() => {
    if (archived === undefined) tree.read(id)
  }, [tree, id, archived])
  return (
    <>
      <MenuItem icon={<FolderOpen />} disabled={!path} onSelect={() => workbench.projects.showFolder(id)}>
        {machine.platform === 'darwin' ? 'Open in Finder' : 'Show in folder'}
      </MenuItem>
      <MenuItem
        icon={<Cloud />}
        disabled={!canHoldCloudFolder(project)}
        onSelect={() => chooseCloudComputer(id)}
      >
        Cloud computer
      </MenuItem>
      <MenuItem icon={<Copy />} disabled onSelect={() => {}}>
        Duplicate project
      </MenuItem>
      <MenuItem icon={<Pencil />} onSelect={() => tree.state.setState({ renamingId: id })}>
        Rename project
      </MenuItem>
      <MenuItem icon={<Archive />} disabled={!archived} onSelect={() => tree.toggleArchived(id)}>
        {showsArchived ? 'Hide archived chats' : `Show archived chats${archived ? ` (${archived})` : ''}`}
      </MenuItem>
      <MenuLine />
      <MenuItem danger icon={<X />} onSelect={() => tree.state.setState({ removing: project })}>
        Remove
      </MenuItem>
    </>
  )
}

function ChatContextMenu({ chat }: { chat: ThreadSummary }) {
  const workbench = useWorkbench()
  const tree = sidebarTreeOf(workbench)
  const { id, projectId, archivedAt } = chat

  /** The row goes, and with it the focus. */
  async function moveAway(): Promise<void> {
    const row = document.querySelector(`[data-thread-id="${CSS.escape(id)}"]`)?.closest('[data-row]')
    const neighbour = row?.nextElementSibling ?? row?.previousElementSibling
    await workbench.listActions.archiveChat(chat, !archivedAt)
    if (document.activeElement === document.body) neighbour?.querySelector('button')?.focus()
    if (!archivedAt && !tree.state.getState().branches[projectId]?.showsArchived)
      tree.state.setState({ archivedIn: projectId })
  }
  const isRunning = useIsRunning(chat.id)
  const isShown = usePlace(place => place.mainView === 'chat' && place.threadId === chat.id)
  return (
    <>
      <MenuItem
        icon={<Columns2 />}
        disabled={isShown}
        onSelect={() => workbench.panels.showChatBeside(chat.projectId, chat.id)}
      >
        Open beside
      </MenuItem>
      <MenuItem
        icon={<AppWindow />}
        onSelect={() => workbench.bridge.newWindow({ projectId: chat.projectId, threadId: chat.id })}
      >
        Open in new window
      </MenuItem>
      <MenuItem
        icon={archivedAt ? <ArchiveRestore /> : <Archive />}
        disabled={isRunning}
        onSelect={() => tree.attempt(moveAway())}
      >
        {archivedAt ? 'Bring back' : 'Archive'}
      </MenuItem>
      <MenuLine />
      <MenuItem
        danger
        icon={<Trash2 />}
        disabled={isRunning}
        detail={isRunning && 'It is still working'}
        onSelect={() => tree.state.setState({ removing: chat })}
      >
        Delete…
      </MenuItem>
    </>
  )
}
