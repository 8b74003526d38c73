/** The chats of one window: what it knows of them, and everything that can be done with them. */
import type { StoreApi } from 'zustand/vanilla'
import type { Attachment, Message, NuvroContext, ReceiptAction } from '../../../types'
import type { ChatState, EngineChoice, QueuedFollowUp, SendOptions, StreamingReplies } from './chatState'

export interface Chats {
  state: StoreApi<ChatState>
  replies: StoreApi<StreamingReplies>

  /** Reads the list of a project's chats anew. */
  loadThreads(projectId: string): Promise<void>
  /** Shows a chat in the main pane. */
  selectThread(projectId: string, threadId: string): Promise<boolean>
  /** Starts an empty chat and shows it. Answers its thread id. */
  newChat(projectId: string): string
  newThread(
    projectId: string,
    context?: NuvroContext,
    messages?: Message[],
    options?: { openInSplit?: boolean; engine?: EngineChoice },
  ): string
  /** True once the window has the chat's messages. */
  loadThreadIntoWindow(projectId: string, threadId: string): Promise<boolean>
  /** This window shows the chat from now on; the returned function says that it no longer does. */
  showThread(projectId: string, threadId: string, pane?: 'split'): () => void

  /**
   * Runs one turn and answers the reply's final text. An empty thread id begins a new chat. What it rejects with can be
   * shown to the person; the message then isn't in the chat, and belongs back into the composer.
   */
  send(
    text: string,
    attachments: Attachment[],
    projectId: string,
    threadId: string,
    options?: SendOptions,
  ): Promise<string>
  stopThread(threadId: string, source?: 'user' | 'superseded' | 'new_chat' | 'system'): void

  /** Keeps a message for a running turn: it goes into that turn where the engine can take it, else it is the next one. */
  queueFollowUp(threadId: string, followUp: QueuedFollowUp): void
  cancelQueued(threadId: string): void

  /** What a person can do from the card of a turn. An action that `canDo` denies has no button. */
  handleReceiptAction(threadId: string, messageId: string, action: ReceiptAction): Promise<void>
  canDo(action: ReceiptAction): boolean

  /** Ends every subscription and timer. */
  close(): void
}
