import { SquarePen } from 'lucide-react'
import { memo, useEffect, useState } from 'react'
import { readLifeAppEngine } from '../../engines/lifeApps/lifeAppEngine'
import { useActiveProject } from '../../frame'
import { AddProjectButton } from '../../projects/AddProjectButton'
import { EmptyState, IconButton } from '../../ui'
import { ChatQueue, Input, SaveNotice } from '../composer'
import { lastUserMessageId } from '../composer/useChatSendFeedback'
import { useChats, useIsReadOnly, useIsRunning, useIsStopping, useMessages, useRunStart } from '../model'
import { appDeskKey } from '../model/deskKey'
import { useChatLinks } from '../screen/useChatLinks'
import '../screen/chatScreen.css'
import '../screen/splitChatPane.css'
import { OPEN_ELSEWHERE } from '../../../lib/chat/sharedTexts'
import { ThreadView } from '../thread/ThreadView'
import { APP_DESK_TITLES, type AppDesk, useAppDeskChats } from './appDeskChats'

/** The chat beside a life app. Who answers is chosen in the settings. */
const DeskChatPanel = memo(({ desk }: { desk: AppDesk }) => {
  const project = useActiveProject()
  return (
    <div className="chat-split" data-desk-chat={desk} data-drop-area="">
      {project ? (
        <DeskChat key={project.id} desk={desk} projectId={project.id} projectPath={project.path ?? ''} />
      ) : (
        <EmptyState title="Choose a project first." action={<AddProjectButton />} />
      )}
    </div>
  )
})
export default DeskChatPanel

function DeskChat({
  desk,
  projectId,
  projectPath,
}: {
  desk: AppDesk
  projectId: string
  projectPath: string
}) {
  const chats = useChats()
  const { send, newChat, stop } = useAppDeskChats()
  const title = APP_DESK_TITLES[desk]
  const threadId = appDeskKey(projectId, desk)
  const messages = useMessages(threadId)
  const isRunning = useIsRunning(threadId)
  const isStopping = useIsStopping(threadId)
  const isReadOnly = useIsReadOnly(threadId)
  const startedAt = useRunStart(threadId)
  const links = useChatLinks(projectPath)
  const [isNotKept, setNotKept] = useState(false)
  useEffect(() => {
    void chats.ensureThread(projectId, threadId, { title, context: { deskKey: threadId } })
  }, [chats, projectId, threadId, title])

  return (
    <>
      <header>
        <h2>{title}</h2>
        <IconButton
          label="New chat"
          icon={<SquarePen />}
          size="small"
          disabled={isReadOnly || !messages?.length}
          onClick={async () => setNotKept(!(await newChat(desk)))}
        />
      </header>
      <ThreadView
        pane="split"
        projectId={projectId}
        threadId={threadId}
        greeting={<EmptyState title={`Ask about your ${desk === 'crm' ? 'customers' : desk}`} />}
        {...links}
      />
      <div className="chat-foot">
        {isNotKept && <p role="alert">Could not save the previous chat. It stays here.</p>}
        {!isReadOnly && <SaveNotice threadId={threadId} />}
        <Input
          conversationKey={`${projectId}:${threadId}`}
          projectPath={projectPath}
          engine={{ backend: readLifeAppEngine() }}
          lastUserMessageId={lastUserMessageId(messages)}
          onSend={(text, attachments) => send(desk, text, readLifeAppEngine(), attachments)}
          run={isRunning ? { startedAt, isStopping, onStop: () => stop(desk) } : undefined}
          lock={isReadOnly && <span role="status">{OPEN_ELSEWHERE}</span>}
          queue={!isReadOnly && <ChatQueue threadId={threadId} />}
        />
      </div>
    </>
  )
}
