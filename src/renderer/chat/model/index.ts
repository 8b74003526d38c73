/**
 * The chats of a window. The page's start makes them once with `createChats` and puts a `ChatsProvider` around its
 * screens; components read with the hooks and act with `useChats()`:
 *
 *     function Thread({ projectId, threadId }) {
 *       useShownThread(projectId, threadId)
 *       const messages = useMessages(threadId) // still while text streams in
 *       return messages?.map(message => <Row key={message.id} threadId={threadId} message={message} />)
 *     }
 *     function Row({ threadId, message }) {
 *       const latest = useLatestMessage(threadId, message) // for the reply that streams, a new one every frame
 *     }
 *     function Composer({ projectId, threadId }) {
 *       const chats = useChats()
 *       const isRunning = useIsRunning(threadId) // then there is a Stop, and `send` queues
 *       const isReadOnly = useIsReadOnly(threadId)
 *     }
 */

export * from '../../ui/runElapsed'
export type {
  ChatState,
  EngineChoice,
  EngineDefaults,
  QueuedFollowUp,
  SendOptions,
  StreamingReplies,
} from './chatState'
export { staysOnDevice } from './chatState'
export type { Chats } from './chats'
export { default as Thinking } from './clock/Thinking'
export { clearThinkingClock } from './clock/thinkingClock'
export { useElapsedLabel, useTickingNow } from './clock/useTickingNow'
export { type ChatsNeeds, createChats } from './createChats'
export {
  endsWithStoppedLine,
  INTERRUPTED_TURN_MARKER,
  stripInterruptedMarker,
  stripStoppedAndMarker,
} from './drafts/interruptedText'
export * from './hooks'
export type { ChatHooks, OutgoingMessage } from './neighbours'
