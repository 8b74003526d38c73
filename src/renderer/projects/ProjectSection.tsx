import { Archive, Ellipsis, Folder, FolderOpen, SquarePen, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { Project, ThreadSummary } from '../../types'
import type { ThreadStatus } from '../chat/helpers'
import { IconButton, Menu, MenuItem, MenuLine, MenuSwitch } from '../ui'
import { ChatRow } from './ChatRow'
import type { ChatRowActions, ProjectActions } from './ProjectList'

const ROWS_AT_FIRST = 12
const MORE_ROWS = 40

interface ProjectSectionProps extends ProjectActions, ChatRowActions {
  project: Project
  chats: readonly ThreadSummary[] | undefined
  statuses: Readonly<Record<string, ThreadStatus>>
  isActive: boolean
  activeThreadId: string
}

export function ProjectSection({
  project,
  chats,
  statuses,
  isActive,
  activeThreadId,
  onExpand,
  onNewChat,
  onShowFolder,
  onRemove,
  ...chatActions
}: ProjectSectionProps) {
  const { id, name, path } = project
  const [isOpen, setIsOpen] = useState(isActive)
  const [showsArchived, setShowsArchived] = useState(false)
  const [limit, setLimit] = useState(ROWS_AT_FIRST)

  useEffect(() => {
    if (isActive) setIsOpen(true)
  }, [isActive])
  const isUnread = chats === undefined
  useEffect(() => {
    if (isOpen && isUnread) onExpand(id)
  }, [isOpen, isUnread, id, onExpand])

  // The open chat is there wherever it would stand.
  const offered = chats?.filter(chat => showsArchived || !chat.archivedAt || chat.id === activeThreadId)
  const shown = offered?.filter((chat, place) => place < limit || chat.id === activeThreadId)
  return (
    <section className="projects-project" aria-label={name} data-active={isActive || undefined}>
      <header>
        <button
          type="button"
          className="projects-name"
          aria-expanded={isOpen}
          title={path}
          onClick={() => setIsOpen(!isOpen)}
        >
          {isOpen ? <FolderOpen /> : <Folder />}
          <span>{name}</span>
        </button>
        <Menu
          align="end"
          trigger={<IconButton label={`More about ${name}`} icon={<Ellipsis />} size="small" />}
        >
          {path && (
            <MenuItem icon={<FolderOpen />} onSelect={() => onShowFolder(id)}>
              Open the folder
            </MenuItem>
          )}
          <MenuSwitch icon={<Archive />} on={showsArchived} onChange={setShowsArchived}>
            Show archived chats
          </MenuSwitch>
          <MenuLine />
          <MenuItem icon={<X />} onSelect={() => onRemove(project)}>
            Remove from the list…
          </MenuItem>
        </Menu>
        <IconButton
          label={`New chat in ${name}`}
          icon={<SquarePen />}
          size="small"
          onClick={() => onNewChat(id)}
        />
      </header>
      {isOpen && (
        <ul>
          {shown?.map(chat => (
            <li key={chat.id}>
              <ChatRow
                {...chatActions}
                chat={chat}
                status={statuses[chat.id]}
                isActive={chat.id === activeThreadId}
              />
            </li>
          ))}
          {shown?.length === 0 && <li className="projects-note">No chats yet</li>}
          {offered && offered.length > limit && (
            <li>
              <button type="button" className="projects-more" onClick={() => setLimit(limit + MORE_ROWS)}>
                Show more
              </button>
            </li>
          )}
        </ul>
      )}
    </section>
  )
}
