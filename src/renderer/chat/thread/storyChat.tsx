/** Chats for the gallery. They go through the window's own chats, so that a story looks like the application. */
import { type ReactNode, useState } from 'react'
import type { Bridge } from '../../../../bridge/page'
import type { ChatEventEnvelope, CodexApprovalPayload, Message, TarquenEvent } from '../../../types'
import { ChatsProvider, createChats } from '../model'

const PROJECT = 'garden'
const THREAD = 'beds'

interface StoryChatProps {
  /** Without messages the chat can't be read. */
  messages?: Message[]
  /** What an engine has said so far to the question that is asked when the story opens. */
  running?: { question: string; events: TarquenEvent[] }
  isHeldElsewhere?: boolean
  approval?: CodexApprovalPayload
  children: (chat: { projectId: string; threadId: string }) => ReactNode
}

export function StoryChat({ children, ...story }: StoryChatProps) {
  const [chats] = useState(() => openStory(story))
  return <ChatsProvider value={chats}>{children({ projectId: PROJECT, threadId: THREAD })}</ChatsProvider>
}

function openStory({
  messages,
  running,
  isHeldElsewhere = false,
  approval,
}: Omit<StoryChatProps, 'children'>) {
  let tell: (event: ChatEventEnvelope) => void = () => {}
  const bridge: Partial<Bridge> = {
    onChatEvent(listen) {
      tell = listen
      return () => {}
    },
    startLocalChat({ requestId }) {
      for (const data of running?.events ?? []) tell({ type: 'data', requestId, data })
    },
    getChatWindowState: async ({ threadId = THREAD }) => ({
      threadId,
      active: false,
      owned: !isHeldElsewhere,
      editable: !isHeldElsewhere,
      ownerWindowId: isHeldElsewhere ? 1 : null,
    }),
    async loadThread(projectId, id) {
      if (!messages) throw new Error('unreadable')
      return { id, projectId, title: 'Raised beds', createdAt: 1, updatedAt: 1, messages }
    },
    saveThread: async thread => thread,
  }
  const chats = createChats({
    bridge,
    showChat: () => {},
    findProject: () => undefined,
    engineDefaults: () => ({ backend: 'claude' }),
  })
  if (running)
    void chats
      .loadThreadIntoWindow(PROJECT, THREAD)
      .then(() => chats.send(running.question, [], PROJECT, THREAD))
  if (approval) chats.state.setState({ codexApprovals: [approval] })
  return chats
}
