/** How the engines at the backend are asked. A turn of the cloud engine brings the end of its chat along. */
import { lineStart, truncate } from '../../lib/base/text/plainText'
import { NUVRO2_DESKTOP_MODELS } from '../../lib/cloudEngine/tiers'
import type { Attachment, Backend, ChatTurnText, Message, Nuvro2AttachmentMetadata } from '../../types'
import type { Lane } from '../chat/model/turns/lanes'

const MESSAGES_BROUGHT = 8
const LONGEST_MESSAGE = 1200
const LONGEST_WHOLE = 12_000
const MOST_EARLIER_PICTURES = 4

const tier =
  (model: string): Lane =>
  (streams, { projectId, threadId, message, userMessage, cwd, memberSlug, onEvent, onStart, ...turn }) =>
    streams.streamNuvro2Chat({
      projectId,
      threadId,
      message,
      userMessage,
      model,
      cwd,
      useTools: Boolean(cwd) && turn.project?.kind !== 'cloud',
      sessionId: turn.resume ?? undefined,
      memberSlug,
      openDocPath: turn.openDocPath,
      ...(turn.planMode && { planMode: true }),
      previousMessages: buildNuvro2ContinuationMessages(turn.history),
      attachments: nuvro2TurnAttachments(turn.attachments, turn.history),
      onEvent,
      onStart,
    })

/** The computer of the project's business, else the person's own agent. */
const cloudWorkspace: Lane = (streams, { project, threadId, message, engine, onEvent, onStart }) => {
  const { businessId, workspaceId = '', authMode, agentId } = project ?? {}
  const turn = { message, conversationId: threadId, model: engine.codexModel, onEvent, onStart }
  return businessId
    ? streams.streamBusinessChat({ ...turn, businessId, workspaceId, authMode })
    : streams.streamChat({ ...turn, agentId })
}

export const CLOUD_LANES: { readonly [Engine in Backend]?: Lane } = {
  ...Object.fromEntries(NUVRO2_DESKTOP_MODELS.map(({ backend, model }) => [backend, tier(model)])),
  'nuvro-api': tier('nuvro:pro'),
  nuvro: cloudWorkspace,
}

export function buildNuvro2ContinuationMessages(history: readonly Message[]): ChatTurnText[] {
  const isWhole = talkedAbout(history)
  return latest(history)
    .map(message => ({
      role: message.role,
      content: isWhole(message) ? inFull(message) : lineStart(wordsOf(message), LONGEST_MESSAGE),
    }))
    .filter(({ content }) => content)
}

/**
 * What the next request is most likely about: the last answer, which may be the plan that is now to be carried out, and
 * what the person said last, perhaps with a text. What an engine said as it failed is no answer.
 */
export function talkedAbout(history: readonly Message[]): (message: Message) => boolean {
  const answer = history.findLast(
    message =>
      message.role === 'assistant' &&
      !message.pending &&
      message.turnOutcome !== 'failed' &&
      wordsOf(message),
  )
  const question = history.findLast(({ role }) => role === 'user')
  return message => message === answer || message === question
}

/** In its own form: code and lists live by their lines. */
export const inFull = (message: Message): string => truncate(wordsOf(message), LONGEST_WHOLE)

/** The text with its plans and attachments, which are shown beside it. */
export const wordsOf = ({ text = '', toolCalls = [], attachments = [] }: Message): string =>
  [
    text.trim(),
    ...toolCalls.map(({ plan }) => plan),
    ...attachments.map(({ path }) => path && `Attached: ${path}`),
  ]
    .filter(Boolean)
    .join('\n\n')

/** A question that follows a picture still carries it. */
export function nuvro2TurnAttachments(
  attachments: readonly Attachment[],
  history: readonly Message[],
): Nuvro2AttachmentMetadata[] {
  const isPicture = ({ kind, mimeType, path }: Attachment) =>
    path && (kind === 'image' || mimeType?.startsWith('image/'))
  const earlier = latest(history)
    .map(({ role, attachments = [] }) => (role === 'user' ? attachments.filter(isPicture) : []))
    .findLast(pictures => pictures.length > 0)
  const brought = attachments.length > 0 ? attachments : (earlier ?? []).slice(0, MOST_EARLIER_PICTURES)
  // What isn't known of a file the main process finds out.
  return brought.map(
    ({ path, name, kind, mimeType, sizeBytes }) =>
      ({ path, name, kind, mimeType, sizeBytes }) as Nuvro2AttachmentMetadata,
  )
}

const latest = (history: readonly Message[]) =>
  history
    .filter(
      (message): message is Message & Pick<ChatTurnText, 'role'> =>
        !message.pending && (message.role === 'user' || message.role === 'assistant'),
    )
    .slice(-MESSAGES_BROUGHT)
