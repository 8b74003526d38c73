import { type ReactNode, useEffect } from 'react'
import type { ReceiptAction } from '../../../types'
import { useStableCallback } from '../../ui'
import { chatLinkClickHandler, loadMarkdown } from '../markdown'
import { useChats, useIsReadOnly, useMessages, useShownThread } from '../model'
import type { Reply } from '../tools'
import { MessageList, type RowSettings } from './MessageList'
import { HeldElsewhere, NoMessages, NotLoaded } from './threadStates'
import './threadView.css'
import { useNotice } from './useNotice'

export interface ThreadViewProps extends Omit<RowSettings, 'onServerOption' | 'onReceiptAction'> {
  projectId: string
  threadId: string
  /** A second chat beside the first. */
  pane?: 'split'
  /** In place of the greeting of a chat without messages. */
  greeting?: ReactNode
  /** The application's own browser and document views; without them, links open outside. */
  links?: {
    onWebPageOpened?: () => void
    onDocument?: (path: string, link: HTMLAnchorElement) => void
  }
}

/** One chat, to be read and answered. It fills the height that it is given. */
export function ThreadView({
  projectId,
  threadId,
  pane,
  greeting,
  links = {},
  ...settings
}: ThreadViewProps) {
  useShownThread(projectId, threadId, pane)
  useEffect(() => void loadMarkdown(), [])
  const chats = useChats()
  const messages = useMessages(threadId)
  const isReadOnly = useIsReadOnly(threadId)
  const [notice, tell] = useNotice()

  const answer = useStableCallback(({ message }: Reply) => {
    chats.send(message, [], projectId, threadId).catch((error: Error) => tell(error.message))
  })
  const act = useStableCallback((messageId: string, action: ReceiptAction) => {
    chats.handleReceiptAction(threadId, messageId, action).catch((error: Error) => tell(error.message))
  })
  const openLink = chatLinkClickHandler(
    window.tarquen,
    links.onWebPageOpened !== undefined,
    () => links.onWebPageOpened?.(),
    () => tell('This link could not be opened.'),
    links.onDocument,
  )
  const rows: RowSettings = {
    showReceipt: true,
    ...settings,
    ...(!isReadOnly && { onServerOption: answer, onReceiptAction: act }),
  }

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: the links in it are what is pressed
    <div className="thread-view" onClick={openLink}>
      {isReadOnly && <HeldElsewhere onNewChat={() => chats.newChat(projectId)} />}
      {messages === undefined && <NotLoaded projectId={projectId} threadId={threadId} />}
      {messages?.length === 0 && (greeting ?? <NoMessages />)}
      {messages !== undefined && messages.length > 0 && (
        <MessageList
          key={threadId}
          projectId={projectId}
          threadId={threadId}
          messages={messages}
          rows={rows}
        />
      )}
      <div className="thread-notice" role="alert">
        {notice}
      </div>
    </div>
  )
}
