import { useChatState, useChats, useIsRunning, useQueued } from '../model'
import { QueuedMessages } from './QueuedMessages'

/** What waits in a chat, wherever the person can write in it: nobody sends or cancels what they don't see. */
export function ChatQueue({ threadId }: { threadId: string }) {
  const chats = useChats()
  const queued = useQueued(threadId)
  const isRunning = useIsRunning(threadId)
  const isSteering = useChatState(state => state.steeringThreads.has(threadId))
  if (queued.length === 0) return null
  return (
    <QueuedMessages
      queued={queued}
      isRunning={isRunning}
      isSendingNow={isSteering}
      onSendNow={() => chats.sendQueuedNow(threadId)}
      onCancel={() => chats.cancelQueued(threadId)}
    />
  )
}
