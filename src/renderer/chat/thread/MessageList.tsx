import { memo, useMemo } from 'react'
import type { Message } from '../../../types'
import { WindowedList } from '../../ui'
import { compactionNotice } from '../compactionNotice'
import { useChatState, useChats, useIsRunning, useIsStopping, useLatestMessage } from '../model'
import { CompactionBoundary } from './CompactionBoundary'
import { collapseFailedRunCards } from './collapseFailedRunCards'
import { guessMessageHeight } from './guessMessageHeight'
import { MessageRow, type MessageRowProps } from './message/MessageRow'
import { replyTo } from './replyTo'
import { insertStoppedTaskUpdates, tasksStartedThisSession } from './stoppedTasks'
import { useEarlierMessages } from './useEarlierMessages'

/** What every row of a chat has in common. */
export type RowSettings = Omit<MessageRowProps, 'message' | 'liveStream' | 'repliedWith'>

interface MessageListProps {
  projectId: string
  threadId: string
  messages: readonly Message[]
  /** Its members must stay the same between two drawings. */
  rows: RowSettings
}

export function MessageList({ projectId, threadId, messages, rows }: MessageListProps) {
  const { state } = useChats()
  const context = useChatState(state => state.contextByThread[threadId])
  const notice = useMemo(
    () => compactionNotice(context, { projectId, threadId }),
    [context, projectId, threadId],
  )
  const earlier = useEarlierMessages(notice?.earlier)
  const running = useChatState(state => state.runningThreads)
  const withTaskUpdates = useMemo(
    () => insertStoppedTaskUpdates(messages, running, tasksStartedThisSession(messages)),
    [messages, running],
  )
  const shown = useMemo(
    () => [...earlier.messages, ...collapseFailedRunCards(withTaskUpdates)],
    [earlier.messages, withTaskUpdates],
  )
  return (
    <WindowedList
      part="agent-chat"
      label="Messages"
      items={shown}
      idOf={idOf}
      guessHeight={guessMessageHeight}
      leadsToEnd={({ id, role }) =>
        role === 'user' && state.getState().unattendedQuestionByThread[threadId] !== id
      }
      header={notice && <CompactionBoundary notice={notice} earlier={earlier} />}
      renderRow={(message, index) =>
        // What was moved out can be read, and nothing else.
        index < earlier.messages.length ? (
          <MessageRow
            message={message}
            showReceipt={rows.showReceipt}
            userLabel={rows.userLabel}
            assistantLabel={rows.assistantLabel}
          />
        ) : (
          <LatestRow {...rows} threadId={threadId} message={message} repliedWith={replyTo(shown, index)} />
        )
      }
    />
  )
}

const idOf = ({ id }: Message) => id

/** The only part of a chat that is drawn anew while a reply streams in. */
const LatestRow = memo(({ threadId, ...row }: MessageRowProps & { threadId: string }) => {
  const message = useLatestMessage(threadId, row.message)
  const isRunning = useIsRunning(threadId)
  const isStopping = useIsStopping(threadId)
  const liveStream = message.pending && isRunning ? (isStopping ? 'stopping' : 'running') : undefined
  return <MessageRow {...row} message={message} liveStream={liveStream} />
})
