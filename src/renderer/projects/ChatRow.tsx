import { Archive, ArchiveRestore, Ellipsis, Trash2 } from 'lucide-react'
import { memo, useState } from 'react'
import type { ThreadSummary } from '../../types'
import type { ThreadStatus } from '../chat/helpers'
import { IconButton, Menu, MenuItem, Spinner } from '../ui'
import type { ChatRowActions } from './ProjectList'

interface ChatRowProps extends ChatRowActions {
  chat: ThreadSummary
  status: ThreadStatus | undefined
  isActive: boolean
}

const STATUS_WORDS: Record<ThreadStatus, string> = {
  running: 'Working',
  needs_you: 'Waits for you',
  failed: 'Stopped with an error',
  finished: 'New answer',
}

export const ChatRow = memo(function ChatRow({
  chat,
  status,
  isActive,
  onOpenChat,
  onArchiveChat,
  onRemoveChat,
}: ChatRowProps) {
  const [isMenuOpen, setMenuOpen] = useState(false)
  const isRunning = status === 'running'
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the same menu has a button of its own
    <div
      className="projects-chat-row"
      data-thread-id={chat.id}
      data-archived={chat.archivedAt ? '' : undefined}
      onContextMenu={event => {
        event.preventDefault()
        setMenuOpen(true)
      }}
    >
      <button type="button" aria-current={isActive ? 'page' : undefined} onClick={() => onOpenChat(chat)}>
        <span>{chat.title}</span>
        {status && (
          <span
            className="projects-chat-status"
            data-status={status}
            role="img"
            aria-label={STATUS_WORDS[status]}
            title={STATUS_WORDS[status]}
          >
            {isRunning && <Spinner />}
          </span>
        )}
      </button>
      <Menu
        align="end"
        open={isMenuOpen}
        onOpenChange={setMenuOpen}
        trigger={<IconButton label={`More about “${chat.title}”`} icon={<Ellipsis />} size="small" />}
      >
        <MenuItem
          icon={chat.archivedAt ? <ArchiveRestore /> : <Archive />}
          disabled={isRunning}
          onSelect={() => onArchiveChat(chat, !chat.archivedAt)}
        >
          {chat.archivedAt ? 'Bring back' : 'Archive'}
        </MenuItem>
        <MenuItem
          danger
          icon={<Trash2 />}
          disabled={isRunning}
          detail={isRunning && 'It is still working'}
          onSelect={() => onRemoveChat(chat)}
        >
          Delete…
        </MenuItem>
      </Menu>
    </div>
  )
})
