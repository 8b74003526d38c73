import type { Chats } from '../model'
import { newMessageId } from '../model/turns/turn'

/** Adds a word of the application's own to a chat. */
export const tellInChat = (
  chats: Pick<Chats, 'editMessages'>,
  { projectId, threadId }: { projectId: string; threadId: string },
  text: string,
): Promise<void> =>
  chats.editMessages(projectId, threadId, messages => [
    ...messages,
    { id: newMessageId(), role: 'assistant', text, createdAt: Date.now() },
  ])
