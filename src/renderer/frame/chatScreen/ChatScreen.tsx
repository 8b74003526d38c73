import { useState } from 'react'
import { ChatComposer } from '../../chat/composer'
import { openDocument } from '../../chat/markdown'
import { useChats, useMessages } from '../../chat/model'
import { ArtifactBar, ArtifactPane, ThreadView } from '../../chat/thread'
import { planReply } from '../../chat/tools'
import './chatScreen.css'
import { useActiveProject, usePlace } from '../workbench/useWorkbench'
import { readingKeys } from './readingKeys'
import { useIsOnline } from './useIsOnline'
import { useLatestArtifact } from './useLatestArtifact'

/** A chat from top to foot: what was said, and the place to say more. */
export function ChatScreen() {
  const chats = useChats()
  const threadId = usePlace(place => place.threadId)
  const isNew = useMessages(threadId)?.length === 0 || !threadId
  const project = useActiveProject()
  const isOnline = useIsOnline()
  const { artifact, isNews } = useLatestArtifact(threadId)
  const [isPaneOpen, setPaneOpen] = useState(false)
  if (!project) return null
  const { id, name, path = '' } = project
  // It is refused only where the composer is locked, and that says why.
  const build = () => void chats.send(planReply().message, [], id, threadId).catch(() => {})
  return (
    <>
      <div ref={readingKeys} className="chat-screen" data-drop-area="" data-new={isNew || undefined}>
        {isNew ? (
          <h2>What’s next in {name}?</h2>
        ) : (
          <ThreadView
            projectId={id}
            threadId={threadId}
            links={{ onDocument: link => openDocument(window.tarquen, path, link) }}
          />
        )}
        <div className="chat-foot">
          {!isOnline && <p role="status">You are offline. Engines answer again when you’re connected.</p>}
          {isNews && !isPaneOpen && (
            <ArtifactBar artifact={artifact} paneCollapsed onView={() => setPaneOpen(true)} onBuild={build} />
          )}
          <ChatComposer projectId={id} threadId={threadId} projectPath={path} />
        </div>
      </div>
      <ArtifactPane
        artifact={artifact}
        collapsed={!isPaneOpen}
        onToggle={() => setPaneOpen(false)}
        onBuild={isNews ? build : undefined}
      />
    </>
  )
}
