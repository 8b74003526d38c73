/** What the chats ask of other areas. An area answers with the `chatHooks` of its contribution. */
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
export type ChatHooks = Partial<Omit<ChatNeighbours, 'describeTool' | 'receiptAction'>> & {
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
  /** What an engine is told around the person's words, which come last. */
  surroundPrompt(text: string, turn: TurnFacts): Promise<string>
  /** The document that is open beside the chat. */
  openDocPath(): Promise<string | undefined>
  /** The latest card of a member's work, seen in a chat. */
  showWorkCard(projectId: string, card: MemberWorkCard): void
  /** A member's message that was still pending when its chat was loaded. */
  finishStream(message: Message): Message
  showPermissionMoment(moment: PermissionMomentPayload): void
  receiptAction(action: ReceiptAction): RunReceiptAction | undefined
  /** A turn has ended and its chat is saved: tasks, members and features take note of it. */
  turnSaved(turn: TurnFacts & { text: string }): Promise<void>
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
  userText: string
  /** The chat before this turn. */
  history: readonly Message[]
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
  async surroundPrompt(text, turn) {
    let prompt = text
    for (const area of areas()) prompt = (await area.surroundPrompt?.(prompt, turn)) ?? prompt
    return prompt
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
