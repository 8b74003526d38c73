import { useRef, useState } from 'react'
import { useActiveProject, useChatTitle, usePlace, useReservedPanelWidth, useWorkbench } from '../../frame'
import { useMemberName } from '../../teamHub/state/useMemberName'
import { ForScreenReaders, lazyView, Slot } from '../../ui'
import { ChatComposer } from '../composer'
import { useChatState, useMessages } from '../model'
import { ArtifactBar, ArtifactPane } from '../thread'
import { sendReply } from '../thread/sendReply'
import { planReply } from '../tools/labels/plan'
import { useChatLinks } from './useChatLinks'
import './chatScreen.css'
import { readingKeys } from './readingKeys'
import { useLatestArtifact } from './useLatestArtifact'

// A window begins with an empty chat, which needs none of it.
const ThreadView = lazyView(
  async () => (await import('../thread/ThreadView')).ThreadView,
  <div className="chat-thread-room" />,
)

/** A chat from top to foot: what was said, and the place to say more. */
export function ChatScreen() {
  const { chats, slots } = useWorkbench()
  const threadId = usePlace(place => place.threadId)
  const isNew = useMessages(threadId)?.length === 0 || !threadId
  const project = useActiveProject()
  const title = useChatTitle(project?.id ?? '', threadId)
  const { teamMember, feature } = useChatState(state => state.contextByThread[threadId]) ?? {}
  const memberName = useMemberName(project?.id ?? '', teamMember)
  const links = useChatLinks(project?.path ?? '')
  const { artifact, isNews } = useLatestArtifact(threadId)
  const [isPaneOpen, setPaneOpen] = useState(false)
  const composer = useRef<HTMLTextAreaElement>(null)
  useReservedPanelWidth('artifact', 360, 0.32, isPaneOpen && artifact !== undefined)
  if (!project) return null
  const { id, name, path = '' } = project
  // Refused only while the composer is locked, which says why.
  const build = () => void sendReply(chats, planReply(), id, threadId).catch(() => {})
  return (
    <>
      <div ref={readingKeys} className="chat-screen" data-drop-area="" data-new={isNew || undefined}>
        {/* A teammate's or a feature's chat has a heading above. */}
        {!isNew && !teamMember && !feature && <ForScreenReaders as="h1">{title || 'Chat'}</ForScreenReaders>}
        <Slot items={slots.aboveChat} projectId={id} threadId={threadId} />
        {isNew ? (
          <h1>What’s next in {name}?</h1>
        ) : (
          <ThreadView
            projectId={id}
            threadId={threadId}
            assistantLabel={memberName}
            onAnswered={() => composer.current?.focus()}
            {...links}
          />
        )}
        <div className="chat-foot">
          <Slot items={slots.aboveComposer} projectId={id} threadId={threadId} />
          {isNews && !isPaneOpen && (
            <ArtifactBar artifact={artifact} paneCollapsed onView={() => setPaneOpen(true)} onBuild={build} />
          )}
          <ChatComposer
            ref={composer}
            projectId={id}
            threadId={threadId}
            projectPath={path}
            isCloudProject={project.kind === 'cloud'}
          />
        </div>
      </div>
      <Slot items={slots.besideChat} projectId={id} threadId={threadId} />
      <ArtifactPane
        artifact={artifact}
        collapsed={!isPaneOpen}
        onToggle={() => setPaneOpen(false)}
        onBuild={isNews ? build : undefined}
      />
    </>
  )
}
