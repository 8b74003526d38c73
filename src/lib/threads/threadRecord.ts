/** A chat as a file or a window hands it over, made into one that lists and screens can rely on. */
import type { Message, MessagePart, Thread } from '../../types'
import { type Fields, listOf, numberOf, textOf } from '../base/json/fields'
import { type FieldTypes, soundFields } from '../base/json/soundFields'
import { MODEL_FIELDS } from '../chat/engineModels'

/** Other programs may write null for what is missing. One such text would keep the whole chat from being drawn. */
const TOOL_CALL: FieldTypes = { id: 'text', label: 'text', plan: 'text', choices: [{ options: [{}] }] }

const MESSAGE: FieldTypes = {
  id: 'text',
  role: 'text',
  text: 'text',
  thinking: 'text',
  statusLabel: 'text',
  parts: [{ text: 'text', tool: TOOL_CALL }],
  toolCalls: [TOOL_CALL],
  attachments: [{ name: 'text', path: 'text' }],
  helpers: [{}],
  serverOptions: [{}],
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

/** Parts of which only the frame is left can't be drawn. */
function withWholeParts(message: Message): Message {
  const isWhole = (part: MessagePart) =>
    (part.type !== 'tool' || part.tool?.label !== undefined) &&
    (part.type !== 'text' || part.text !== undefined)
  return message.parts?.every(isWhole) === false
    ? { ...message, parts: message.parts.filter(isWhole) }
    : message
}
