import { Archive, Ellipsis } from 'lucide-react'
import { memo } from 'react'
import type { ThreadSummary } from '../../../types'
import type { ThreadStatus } from '../../chat/helpers'
import { TimeSince } from '../../ui/TimeSince'
import { ChatStatusMark } from '../chatStatus/chatStatus'
import { useWorkbench } from '../workbench/useWorkbench'
import { menuPoint, RowButton } from './RowButton'
import { sidebarTreeOf } from './sidebarTree'

interface ChatRowProps {
  chat: ThreadSummary
  status: ThreadStatus | undefined
  isActive: boolean
  hasMenu: boolean
}

/** One stop for the Tab key. Its menu opens with the right arrow, and with the key that any context menu has. */
export const ChatRow = memo(function ChatRow({ chat, status, isActive, hasMenu }: ChatRowProps) {
  const workbench = useWorkbench()
  const { id, projectId, title, archivedAt, updatedAt } = chat
  const openMenu = (event: Parameters<typeof menuPoint>[0]) => {
    event.stopPropagation()
    sidebarTreeOf(workbench).state.setState({ menu: { projectId, chat, ...menuPoint(event) } })
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: its button's click arrives here
    <div
      className={`frame-row group/thread ${isActive ? 'sidebar-row-active' : ''}`}
      data-thread-id={id}
      data-nested=""
      data-quiet={archivedAt ? true : undefined}
      data-menu={hasMenu || undefined}
      onClick={() => workbench.listActions.openChat(projectId, id)}
      onContextMenu={openMenu}
    >
      <button
        type="button"
        className="frame-row-main"
        title={title}
        aria-current={isActive ? 'page' : undefined}
        aria-keyshortcuts="ArrowRight"
        onKeyDown={event => event.key === 'ArrowRight' && !event.shiftKey && openMenu(event)}
      >
        <span className="frame-row-mark">
          {archivedAt ? (
            <Archive role="img" aria-label="Archived" />
          ) : (
            status && <ChatStatusMark status={status} />
          )}
        </span>
        <span className="frame-row-label">{title}</span>
        <time aria-hidden>
          <TimeSince time={updatedAt} />
        </time>
      </button>
      <RowButton title="Chat actions" tabIndex={-1} aria-haspopup="menu" onClick={openMenu}>
        <Ellipsis />
      </RowButton>
    </div>
  )
})
