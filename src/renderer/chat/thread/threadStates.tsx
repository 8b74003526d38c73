/** What stands in place of a chat that has nothing to read. */
import { CircleAlert, MessageCircleOff } from 'lucide-react'
import { Button, EmptyState, SectionLoading } from '../../ui'
import { useChatState, useChats } from '../model'

export const NoMessages = () => (
  <div className="chat-thread-greeting">
    <h1>What are we working on?</h1>
    <p>Ask a question, or say what you want done. Nuvro works in your project’s folder.</p>
  </div>
)

export function NotLoaded({ projectId, threadId }: { projectId: string; threadId: string }) {
  const chats = useChats()
  const failure = useChatState(state => state.loadFailures[threadId])
  if (!failure) return <SectionLoading className="chat-thread-loading" />
  if (failure === 'missing')
    return (
      <EmptyState
        icon={<MessageCircleOff />}
        title="This chat is gone"
        action={<Button onClick={() => chats.newChat(projectId)}>New chat</Button>}
      >
        It was deleted, or its project was moved.
      </EmptyState>
    )
  return (
    <EmptyState
      isFailure
      icon={<CircleAlert />}
      title="This chat could not be read"
      action={<Button onClick={() => chats.loadThreadIntoWindow(projectId, threadId)}>Try again</Button>}
    >
      Its file was left as it is.
    </EmptyState>
  )
}
