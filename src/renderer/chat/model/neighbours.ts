/**
 * What the chats ask of other areas. As long as an area isn't there, its entry of `noNeighbours` shows nothing and leaves
 * every message as it is; the page's start replaces the entry when the area exists.
 */
import type {
  MemberWorkCard,
  Message,
  NuvroContext,
  PermissionMomentPayload,
  ReceiptAction,
  ToolCall,
  ToolUseBlock,
} from '../../../types'
import type { EngineDefaults, SendOptions } from './chatState'

export interface ChatNeighbours {
  /** How tool calls are told to the person. */
  tools: {
    /** What the card of a call shows. */
    describe(block: ToolUseBlock): Pick<ToolCall, 'label' | 'cliActivity' | 'choices' | 'plan' | 'computer'>
    /** The message with what a step on the person's computer has answered. */
    recordComputerResult(message: Message, toolUseId: string, content: unknown, hasFailed: boolean): Message
  }
  engines: {
    /** The engine's settings as its model can have them: a speed that it lacks falls back. */
    fitToModel(engine: EngineDefaults): EngineDefaults
  }
  /** What an engine is told around the person's words, which come last. */
  prompts: { surround(text: string, turn: TurnFacts): Promise<string> }
  members: {
    /** The latest card of a member's work, seen in a chat. */
    showWorkCard(projectId: string, card: MemberWorkCard): void
    /** A member's message that was still pending when its chat was loaded. */
    finishStream(message: Message): Message
  }
  projects: { showPermissionMoment(moment: PermissionMomentPayload): void }
  /** What the card of a turn offers beside asking again. An action without an entry has no button. */
  receiptActions: {
    [Action in ReceiptAction]?: (about: {
      projectId: string
      threadId: string
      message: Message
      /** What stands before that message. */
      history: readonly Message[]
    }) => Promise<void>
  }
  /** A turn has ended and its chat is saved: tasks, members and features take note of it. */
  turnSaved(turn: TurnFacts & { text: string }): Promise<void>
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

export const noNeighbours: ChatNeighbours = {
  tools: {
    describe: ({ tool }) => ({ label: tool || 'tool' }),
    recordComputerResult: message => message,
  },
  engines: { fitToModel: engine => engine },
  prompts: { surround: async text => text },
  members: { showWorkCard: () => {}, finishStream: message => message },
  projects: { showPermissionMoment: () => {} },
  receiptActions: {},
  turnSaved: async () => {},
}
