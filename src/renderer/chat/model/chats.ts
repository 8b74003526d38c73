/** Everything that can be done with the chats of a window. */
import type { StoreApi } from 'zustand/vanilla'
import type { Attachment, Message, NuvroContext, ReceiptAction, ThreadSummary } from '../../../types'
import type { ChatState, EngineChoice, SendOptions, StreamingReplies } from './chatState'
import type { KeepDraft } from './drafts/draftKeeping'
import type { NewFollowUp } from './turns/followUps'
import type { StopSource } from './turns/turns'

/** A chat whose id follows from what it belongs to. */
export interface FixedThread {
  title: string
  context: NuvroContext
  /** Without one the chat keeps its engine. */
  engine?: EngineChoice
}

export interface Chats {
  state: StoreApi<ChatState>
  replies: StoreApi<StreamingReplies>

  /** Reads the list of a project's chats anew. */
  loadThreads(projectId: string): Promise<void>
  /** Shows a chat in the main pane. False when it can't be read. */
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
  /**
   * Reads a chat from the disk; what was changed in this window stays. False when the chat is gone; rejects when it
   * can't be read.
   */
  readThread(projectId: string, threadId: string): Promise<boolean>
  /** Reads a fixed chat, or makes it in this window. Nothing when it can't be read or is no longer wanted. */
  ensureThread(
    projectId: string,
    threadId: string,
    thread: FixedThread,
    isWanted?: () => boolean,
  ): Promise<'found' | 'made' | undefined>
  /** Empties a desk, once its conversation is kept as a chat of its own. False when it isn't: nothing changes then. */
  startOver(projectId: string, deskKey: string, desk: FixedThread): Promise<boolean>
  /** Puts a conversation that `startOver` has kept back into its desk, before what was said since. */
  takeBack(projectId: string, deskKey: string, keptId: string): Promise<void>
  /** Saves the chat as the window has it. */
  persistThread(projectId: string, threadId: string, changes?: Partial<ThreadSummary>): Promise<void>
  /**
   * Gives a chat another engine or model, once that is saved. False when it isn't: the chat can't be read or written, or
   * is answering. A chat that doesn't exist is made only where `context` says what it belongs to.
   */
  saveEngineChoice(
    projectId: string,
    threadId: string,
    choice: Partial<EngineChoice>,
    context?: NuvroContext,
  ): Promise<boolean>
  /**
   * Changes what stands in a chat outside a turn, and saves it. Rejects when the chat can't be read or is another
   * window's. With `namesChat`, one without a name gets it as from a turn, though not from a last message that may still grow.
   */
  editMessages(
    projectId: string,
    threadId: string,
    change: (messages: Message[]) => Message[],
    options?: { namesChat?: boolean },
  ): Promise<void>
  requestVisualSummary(threadId: string, messageId: string): Promise<void>
  clearVisualSummary(threadId: string, messageId: string): void
  /** For a deleted chat. */
  forget(projectId: string, threadId: string): void
  /** This window shows the chat from now on; the returned function says that it no longer does. */
  showThread(projectId: string, threadId: string, pane?: 'split'): () => void

  /**
   * Runs one turn and answers the reply's final text. An empty thread id begins a new chat; in a chat whose turn still
   * runs the message waits behind that turn, and the answer is empty. What it rejects with can be shown to the person: the
   * message then isn't in the chat, and belongs back into the composer. Whatever goes wrong later is told in the reply.
   */
  send(
    text: string,
    attachments: Attachment[],
    projectId: string,
    threadId: string,
    options?: SendOptions,
  ): Promise<string>
  stopThread(threadId: string, source?: StopSource): void

  /** Keeps a message until the running turn is over. Then all that waits goes out as one message. */
  queueFollowUp(threadId: string, followUp: NewFollowUp): void
  cancelQueued(threadId: string): void
  /** From now on only the person sends what waits in the chat, or without `threadId`, in any chat. */
  holdQueued(threadId?: string): void
  /** Hands what waits to the running turn, if its engine can take it. What is left over from a reload or a restart stays. */
  steerQueuedFollowUps(threadId: string): Promise<void>
  /** Sends all waiting messages once it can, also held ones. */
  sendQueuedNow(threadId: string): Promise<void>
  /** Hands over what belongs to a chat and isn't in it yet. */
  keepDraft: KeepDraft
  /** Gives the chat a goal. `status` is that of its present one. */
  runGoalCommand(threadId: string, objective: string, status?: string): Promise<void>

  /** What a person can do from the card of a turn. An action that `canDo` denies has no button. */
  handleReceiptAction(threadId: string, messageId: string, action: ReceiptAction): Promise<void>
  canDo(action: ReceiptAction): boolean

  /** Ends every subscription and timer. */
  close(): void
}
