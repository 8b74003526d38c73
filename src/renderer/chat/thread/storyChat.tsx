/** Chats for the gallery. They go through the window's own chats, so that a story looks like the application. */
import { type ReactNode, useState } from 'react'
import type { ChatEventEnvelope, Message, TarquenEvent } from '../../../types'
import { storyBridge } from '../../gallery/storyBridge'
import { ChatsProvider, createChats } from '../model'

const PROJECT = 'garden'

interface StoryChatProps {
  /** Without messages the chat can't be read. */
  messages?: Message[]
  /** What an engine has said so far to the question that is asked when the story opens. */
  running?: { question: string; events: TarquenEvent[] }
  children: (chat: { projectId: string; threadId: string }) => ReactNode
}

export function StoryChat({ children, ...story }: StoryChatProps) {
  // All stories share the window's storage: with a name of its own none sees the turn of another.
  const [threadId] = useState(() => crypto.randomUUID())
  const [chats] = useState(() => openStory(threadId, story))
  return <ChatsProvider value={chats}>{children({ projectId: PROJECT, threadId })}</ChatsProvider>
}

function openStory(threadId: string, { messages, running }: Omit<StoryChatProps, 'children'>) {
  let tell: (event: ChatEventEnvelope) => void = () => {}
  const bridge = storyBridge({
    onChatEvent(listen) {
      tell = listen
      return () => {}
    },
    startLocalChat({ requestId }) {
      for (const data of running?.events ?? []) tell({ type: 'data', requestId, data })
    },
    async loadThread(projectId, id) {
      if (!messages) throw new Error('unreadable')
      return { id, projectId, title: 'Raised beds', createdAt: 1, updatedAt: 1, messages }
    },
    saveThread: async thread => thread,
    keepChatDraft: async () => {},
  })
  const chats = createChats({
    bridge,
    showChat: () => {},
    findProject: () => undefined,
    givenNameOf: () => undefined,
    moveGivenName: () => {},
    engineDefaults: () => ({ backend: 'claude' }),
    fitToModel: engine => engine,
    hooks: () => [],
  })
  if (running)
    void chats
      .loadThreadIntoWindow(PROJECT, threadId)
      .then(() => chats.send(running.question, [], PROJECT, threadId))
  return chats
}
