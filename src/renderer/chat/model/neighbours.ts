/** What the chats ask of other areas. An area answers with the `chatHooks` of its contribution. */
import { isEngineCommand } from '../../../lib/engines/engineCommand'
import type {
  Attachment,
  MemberWorkCard,
  Message,
  NuvroContext,
  PermissionMomentPayload,
  ReceiptAction,
  ToolCall,
  ToolUseBlock,
} from '../../../types'
import { describeTool } from '../tools/labels/describeTool'
import type { SendOptions } from './chatState'

/** Every area that has a hook is asked, in the order of the contributions. Each gets what the one before has answered. */
export type ChatHooks = Partial<Omit<ChatNeighbours, 'describeTool' | 'receiptAction' | 'promptFor'>> & {
  /** What an engine should know of this area for the turn. It is read before the person's words. */
  noteFor?(turn: TurnFacts): Promise<string | undefined>
  /** Puts everything together that an engine reads for a turn. Only the chat itself does that. */
  writePrompt?(turn: TurnFacts, notes: readonly string[]): Promise<EnginePrompt>
  /** What the card of a call shows beside or instead of what the chat knows of it. */
  describeTool?(block: ToolUseBlock): Partial<ToolDescription> | undefined
  /** What the card of a turn offers beside asking again. An action that no area has gets no button. */
  receiptActions?: { [Action in ReceiptAction]?: RunReceiptAction }
}

export interface ChatNeighbours {
  describeTool(block: ToolUseBlock): ToolDescription
  /** The message with what a step on the person's computer has answered. */
  recordComputerResult(message: Message, toolUseId: string, content: unknown, hasFailed: boolean): Message
  /** An area that deals with a message itself answers what `send` is to answer, and no turn begins. */
  takeMessage(message: OutgoingMessage): Promise<string> | undefined
  promptFor(turn: TurnFacts): Promise<EnginePrompt>
  /** The document that is open beside the chat. */
  openDocPath(): Promise<string | undefined>
  /** The latest card of a member's work, seen in a chat. */
  showWorkCard(projectId: string, card: MemberWorkCard): void
  /** Ends a member's message that was still open when its chat was loaded. */
  finishStream(message: Message): Message
  showPermissionMoment(moment: PermissionMomentPayload): void
  receiptAction(action: ReceiptAction): RunReceiptAction | undefined
  /** A turn has ended and its chat is saved: tasks, members and features take note of it. */
  turnSaved(turn: SavedTurn): Promise<void>
}

export type ToolDescription = Pick<ToolCall, 'label' | 'cliActivity' | 'choices' | 'plan' | 'computer'>

export type RunReceiptAction = (about: {
  projectId: string
  threadId: string
  message: Message
  /** What stands before that message. */
  history: readonly Message[]
}) => Promise<void>

export interface OutgoingMessage {
  text: string
  attachments: Attachment[]
  projectId: string
  threadId: string
  options: SendOptions
}

export interface TurnFacts {
  projectId: string
  threadId: string
  context?: NuvroContext
  taskContext?: SendOptions['taskContext']
  /** The person's own words: what they want is read from these alone. */
  userText: string
  /** What the engine is asked: those words, or what was made of them. */
  request: string
  /** Ready for every engine. */
  attachments?: readonly Attachment[]
  /** The engine may read, and must change nothing. */
  planMode?: boolean
  /** The document that is open beside the chat. */
  openDocPath?: string
  /** The chat before this turn. */
  history: readonly Message[]
}

export interface SavedTurn extends TurnFacts, Pick<Message, 'staysOnDevice'> {
  /** The reply. */
  text: string
}

export interface EnginePrompt {
  /** Ends with the request, whole. */
  text: string
  /** The engine's session that the turn goes on with. */
  resume?: string | null
  /** Its lane needn't name the open document once more. */
  knowsOpenDoc?: boolean
  /** The engine no longer has that session: the next prompt tells it everything. */
  onSessionLost?(): void
  /** The engine has answered, in this session. */
  onAnswered?(sessionId: string): void
}

/** All areas as one. They are looked up at each call, because their hooks may need the chats that are made with this. */
export const joinHooks = (areas: () => readonly ChatHooks[]): ChatNeighbours => ({
  describeTool: block =>
    Object.assign(describeTool(block), ...areas().map(area => area.describeTool?.(block))),
  recordComputerResult: (message, ...result) =>
    areas().reduce((known, area) => area.recordComputerResult?.(known, ...result) ?? known, message),
  takeMessage: message =>
    areas().reduce<Promise<string> | undefined>(
      (taken, area) => taken ?? area.takeMessage?.(message),
      undefined,
    ),
  async promptFor(turn) {
    // An engine knows its own commands only where nothing stands before them.
    const askedForNotes = isEngineCommand(turn.request) ? [] : areas()
    const notes = await Promise.all(askedForNotes.map(area => area.noteFor?.(turn)))
    const writer = areas().find(area => area.writePrompt)
    const prompt = writer?.writePrompt?.(
      turn,
      notes.flatMap(note => note || []),
    )
    return prompt ?? { text: turn.request }
  },
  openDocPath: async () =>
    areas()
      .find(area => area.openDocPath)
      ?.openDocPath?.(),
  showWorkCard(projectId, card) {
    for (const area of areas()) area.showWorkCard?.(projectId, card)
  },
  finishStream: message => areas().reduce((known, area) => area.finishStream?.(known) ?? known, message),
  showPermissionMoment(moment) {
    for (const area of areas()) area.showPermissionMoment?.(moment)
  },
  receiptAction: action => areas().find(area => area.receiptActions?.[action])?.receiptActions?.[action],
  async turnSaved(turn) {
    await Promise.all(areas().map(async area => area.turnSaved?.(turn)))
  },
})
