import { type ReactNode, useEffect, useState } from 'react'
import { createSingleFlights } from '../../../lib/base/async/singleFlight'
import type { ReceiptAction } from '../../../types'
import { useStableCallback } from '../../ui'
import { chatLinkClickHandler, LINK_FAILED, loadMarkdown } from '../markdown'
import { staysOnDevice, useChatState, useChats, useIsReadOnly, useMessages, useShownThread } from '../model'
import type { Reply } from '../tools'
import { HeardReplies } from './HeardReplies'
import { MessageList, type RowSettings } from './MessageList'
import { sendReply } from './sendReply'
import { NoMessages, NotLoaded } from './threadStates'
import './threadView.css'
import { useNotice } from './useNotice'

export interface ThreadViewProps extends Omit<RowSettings, 'onServerOption' | 'onReceiptAction'> {
  projectId: string
  threadId: string
  /** A second chat beside the first. */
  pane?: 'split'
  /** In place of the greeting of a chat without messages. */
  greeting?: ReactNode
  /** The person has answered with a button. Most of those go away then, and the focus needs another place. */
  onAnswered?: () => void
  /** The application's own browser and document views; without them, links open outside. */
  links?: {
    onWebPageOpened?: () => void
    /** What it rejects with is told to the person. */
    onDocument?: (path: string, link: HTMLAnchorElement) => Promise<void>
  }
}

/** One chat, to be read and answered. It fills the height that it is given. */
export function ThreadView({
  projectId,
  threadId,
  pane,
  greeting,
  onAnswered,
  links = {},
  ...settings
}: ThreadViewProps) {
  useShownThread(projectId, threadId, pane)
  useEffect(() => void loadMarkdown(), [])
  const chats = useChats()
  const messages = useMessages(threadId)
  const isReadOnly = useIsReadOnly(threadId)
  const isOnDevice = useChatState(state => staysOnDevice(state, threadId))
  const [notice, tell] = useNotice()

  // The buttons stay until the chat has taken the answer. The second press of a double click must not answer again.
  const [once] = useState(() => createSingleFlights<unknown>())
  function take(work: () => Promise<unknown>): void {
    onAnswered?.()
    once(`${threadId} ${messages?.at(-1)?.id}`, work).catch((error: Error) => tell(error.message))
  }
  const answer = useStableCallback((reply: Reply) => take(() => sendReply(chats, reply, projectId, threadId)))
  const act = useStableCallback((messageId: string, action: ReceiptAction) =>
    take(() => chats.handleReceiptAction(threadId, messageId, action)),
  )
  const onVisualSummary = useStableCallback((id: string) => void chats.requestVisualSummary(threadId, id))
  const onClearVisualSummary = useStableCallback((id: string) => chats.clearVisualSummary(threadId, id))
  const { onWebPageOpened, onDocument } = links
  const openLink = chatLinkClickHandler(
    window.tarquen,
    onWebPageOpened !== undefined,
    () => onWebPageOpened?.(),
    () => tell(LINK_FAILED),
    onDocument && ((path, link) => onDocument(path, link).catch((error: Error) => tell(error.message))),
  )
  const rows: RowSettings = {
    showReceipt: true,
    isOnDevice,
    ...settings,
    ...(!isReadOnly && {
      onServerOption: answer,
      onReceiptAction: act,
      // The picture is drawn in the cloud.
      onVisualSummary: isOnDevice ? undefined : onVisualSummary,
      onClearVisualSummary,
    }),
  }

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: the links in it are what is pressed
    <div className="chat-thread-view" onClick={openLink}>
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
      {messages && (
        <HeardReplies
          key={`heard ${threadId}`}
          threadId={threadId}
          messages={messages}
          assistantLabel={settings.assistantLabel}
        />
      )}
      <div className="chat-thread-notice" role="alert">
        {notice}
      </div>
    </div>
  )
}
