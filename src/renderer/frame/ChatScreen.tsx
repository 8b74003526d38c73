import { ChatComposer } from '../chat/composer'
import { useMessages } from '../chat/model'
import { ThreadView } from '../chat/thread'
import './chatScreen.css'
import { useIsOnline } from './useIsOnline'
import { useActiveProject, usePlace } from './useWorkbench'

/** A chat from top to foot: what was said, and the place to say more. */
export function ChatScreen() {
  const threadId = usePlace(place => place.threadId)
  const isNew = useMessages(threadId)?.length === 0 || !threadId
  const project = useActiveProject()
  const isOnline = useIsOnline()
  if (!project) return null
  const { id, name, path = '' } = project
  return (
    <div className="chat-screen" data-drop-area="" data-new={isNew || undefined}>
      {isNew ? <h2>What’s next in {name}?</h2> : <ThreadView projectId={id} threadId={threadId} />}
      <div className="chat-foot">
        {!isOnline && (
          <p className="chat-offline" role="status">
            You are offline. Engines answer again when you’re connected.
          </p>
        )}
        <ChatComposer projectId={id} threadId={threadId} projectPath={path} />
      </div>
    </div>
  )
}
