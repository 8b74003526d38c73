/**
 * What the chats ask of other areas. As long as an area isn't there, its entry of `noNeighbours` shows nothing and leaves
 * every message as it is; the page's start replaces the entry when the area exists.
 */
import type {
  ChatHelper,
  ChatHelperUpdate,
  MemberWorkCard,
  Message,
  NuvroContext,
  PermissionMomentPayload,
  ToolCall,
  ToolUseBlock,
} from '../../../types'
import type { SendOptions } from './chatState'

export interface ChatNeighbours {
  /** How tools and other agents are told to the person. */
  tools: {
    /** What the card of a call shows. `caller` is the engine or the member that makes it. */
    describe(block: ToolUseBlock, caller: string): Omit<ToolCall, 'id' | 'done'>
    /** The message with what a call has answered, as far as its card shows that. */
    recordResult(message: Message, toolUseId: string, content: unknown, hasFailed: boolean): Message
    updateHelpers(helpers: ChatHelper[], updates: ChatHelperUpdate[]): ChatHelper[]
    /** The turn is over: nobody watches its helpers any more. */
    endHelpers(helpers: ChatHelper[]): ChatHelper[]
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
    recordResult: message => message,
    updateHelpers: helpers => helpers,
    endHelpers: helpers => helpers,
  },
  prompts: { surround: async text => text },
  members: { showWorkCard: () => {}, finishStream: message => message },
  projects: { showPermissionMoment: () => {} },
  turnSaved: async () => {},
}
