/**
 * The chats of a window. The page's start makes them once with `createChats` and puts a `ChatsProvider` around its
 * screens; components read with the hooks and act with `useChats()`:
 *
 *     function Thread({ projectId, threadId }) {
 *       useShownThread(projectId, threadId)
 *       const messages = useMessages(threadId)
 *       return messages?.map(message => <Row key={message.id} threadId={threadId} message={message} />)
 *     }
 *     function Row({ threadId, message }) {
 *       const latest = useLatestMessage(threadId, message)   // a new one every frame while this reply streams
 *     }
 */
export type {
  ChatState,
  EngineChoice,
  EngineModels,
  QueuedFollowUp,
  SendOptions,
  StreamingReplies,
} from './chatState'
export type { Chats } from './chats'
export * from './hooks'
