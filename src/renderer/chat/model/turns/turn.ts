/** One turn while it runs: the question, the reply that grows, and what both began with. */
import { overlaid } from '../../../../lib/base/records'
import { HOME_PLAYER_BACKEND } from '../../../../lib/homePlayer/identity'
import type { Attachment, Message } from '../../../../types'
import { createStreamingReply, type StreamingReply } from '../assembly/streamingReply'
import { type ChatState, type EngineDefaults, engineOf, type SendOptions } from '../chatState'
import type { ChatNeighbours, EnginePrompt, TurnFacts } from '../neighbours'

export interface Turn extends TurnFacts {
  question: Message
  reply: StreamingReply
  options: SendOptions
  engine: EngineDefaults
  startedAt: number
  /** Known once the turn has reached an engine. */
  requestId?: string
  /** Ends the turn without waiting for what it still does. */
  leave?: () => void
  onAnswered?: EnginePrompt['onAnswered']
  /** Who waits for the final text. */
  results: ((text: string) => void)[]
}

export interface TurnStart {
  text: string
  attachments: Attachment[]
  projectId: string
  threadId: string
  options: SendOptions
}

export function createTurn(
  { text, attachments, projectId, threadId, options }: TurnStart,
  known: ChatState,
  engineDefaults: EngineDefaults,
  {
    neighbours,
    fitToModel,
  }: { neighbours: ChatNeighbours; fitToModel: (engine: EngineDefaults) => EngineDefaults },
  now: () => number,
): Turn {
  const { redo, commandCard, origin, statusLabel, displayText = text, modelText = text } = options
  const engine = fitToModel(overlaid(engineDefaults, engineOf(known, threadId), targetOf(options)))
  const context = known.contextByThread[threadId] ?? options.nuvroContext
  const startedAt = now()
  const privacy = engine.backend === HOME_PLAYER_BACKEND && { staysOnDevice: true }
  const awaited: Message = {
    id: redo?.reply.id ?? newMessageId(),
    role: 'assistant',
    text: '',
    parts: [],
    toolCalls: [],
    createdAt: redo?.reply.createdAt ?? startedAt,
    ...(redo && { waitStartedAt: startedAt }),
    pending: true,
    ...(statusLabel && { statusLabel }),
    ...(origin && { origin }),
    ...privacy,
  }
  const messages = known.messagesByThread[threadId] ?? []
  return {
    projectId,
    threadId,
    context,
    taskContext: options.taskContext,
    userText: text,
    request: modelText,
    history: redo
      ? messages.slice(
          0,
          messages.findIndex(({ id }) => id === redo.question.id),
        )
      : messages,
    question: redo?.question ?? {
      ...messageIds(options.waitedAs),
      role: 'user',
      text: displayText,
      createdAt: startedAt,
      ...(attachments.length > 0 && { attachments }),
      ...(commandCard && { commandCard }),
      ...(origin && { origin }),
      ...privacy,
    },
    reply: createStreamingReply({
      message: awaited,
      tools: neighbours,
      caller: context?.teamMember ?? engine.backend,
      now,
    }),
    options,
    engine,
    startedAt,
    results: options.onBackgroundResult ? [options.onBackgroundResult] : [],
  }
}

/** What its engine may read of the chat so far. */
export const readableHistory = ({ engine, history }: Turn): readonly Message[] =>
  engine.backend === HOME_PLAYER_BACKEND ? history : history.filter(({ staysOnDevice }) => !staysOnDevice)

export const newMessageId = () => `m_${crypto.randomUUID()}`

/** One message may stand for several that waited. */
export function messageIds([id = newMessageId(), ...joinedIds]: readonly string[] = []): Pick<
  Message,
  'id' | 'joinedIds'
> {
  return joinedIds.length > 0 ? { id, joinedIds } : { id }
}

const targetOf = (options: SendOptions): Partial<EngineDefaults> => ({
  backend: options.targetBackend,
  codexModel: options.targetCodexModel,
  claudeModel: options.targetClaudeModel,
  cursorModel: options.targetCursorModel,
  devinModel: options.targetDevinModel,
  antigravityModel: options.targetAntigravityModel,
})
