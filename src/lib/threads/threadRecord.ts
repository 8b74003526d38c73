/** A chat as a file or a window hands it over, made into one that lists and screens can rely on. */
import type { Message, MessagePart, Thread, ToolCall } from '../../types'
import { type Fields, listOf, numberOf, textOf } from '../base/json/fields'
import { type FieldTypes, soundFields } from '../base/json/soundFields'
import { MODEL_FIELDS } from '../chat/engineModels'

/** Other programs may write null for what is missing. One such text would keep the whole chat from being drawn. */
const TOOL_CALL: FieldTypes = {
  id: 'text',
  label: 'text',
  plan: 'text',
  choices: [{ question: 'text', header: 'text', options: [{ label: 'text', description: 'text' }] }],
  handoff: { caller: 'text', task: 'text', model: 'text', response: 'text' },
}

const MESSAGE: FieldTypes = {
  id: 'text',
  role: 'text',
  text: 'text',
  thinking: 'text',
  statusLabel: 'text',
  failure: 'text',
  parts: [{ text: 'text', tool: TOOL_CALL }],
  toolCalls: [TOOL_CALL],
  attachments: [{ name: 'text', path: 'text', mimeType: 'text', error: 'text' }],
  commandCard: { objective: 'text', hiddenPrompt: 'text' },
  helpers: [{}],
  serverOptions: [{ label: 'text' }],
  serverOptionsPrompt: 'text',
}

const THREAD: FieldTypes = {
  sessionId: 'string',
  backend: 'string',
  ...Object.fromEntries(MODEL_FIELDS.map(field => [field, 'string' as const])),
  nuvroContext: {
    teamMember: 'string',
    feature: 'string',
    deskKey: 'string',
    compressedBrief: 'string',
    compactedArchiveId: 'string',
    linkedTasks: [{}],
  },
  messages: [MESSAGE],
}

/** `place` is where it lies, for a chat that doesn't name itself. */
export function threadOf(record: object, place = { id: '', projectId: '' }): Thread {
  const sound = soundFields(record as Fields, THREAD)
  return {
    ...sound,
    id: textOf(sound.id) || place.id,
    projectId: textOf(sound.projectId) || place.projectId,
    title: textOf(sound.title),
    createdAt: numberOf(sound.createdAt) ?? 0,
    updatedAt: numberOf(sound.updatedAt) ?? 0,
    messages: listOf<Message>(sound.messages).map(withWholeParts),
  }
}

/** Parts and steps of which only the frame is left can't be drawn. */
function withWholeParts(message: Message): Message {
  const { parts = [], toolCalls = [] } = message
  if (parts.every(isWholePart) && toolCalls.every(isWholeCall)) return message
  return { ...message, parts: parts.filter(isWholePart), toolCalls: toolCalls.filter(isWholeCall) }
}

const isWholePart = (part: MessagePart): boolean =>
  part.type === 'tool' ? isWholeCall(part.tool) : part.type !== 'text' || part.text !== undefined

const isWholeCall = (call: Partial<ToolCall> = {}): boolean =>
  call.label !== undefined &&
  (call.choices ?? []).every(({ options }) => options) &&
  (!call.handoff || Array.isArray(call.handoff.engines))
