/** A chat as a file or a window hands it over, made into one that lists and screens can rely on. */
import type { Message, MessagePart, Thread } from '../../types'
import { type Fields, listOf, numberOf, textOf } from '../base/json/fields'
import { type FieldTypes, soundFields } from '../base/json/soundFields'
import { MODEL_FIELDS } from '../chat/engineModels'

const TOOL_CALL: FieldTypes = { id: 'string', label: 'string', plan: 'string', choices: [{ options: [{}] }] }

const MESSAGE: FieldTypes = {
  id: 'string',
  role: 'string',
  text: 'string',
  thinking: 'string',
  statusLabel: 'string',
  parts: [{ text: 'string', tool: TOOL_CALL }],
  toolCalls: [TOOL_CALL],
  attachments: [{ name: 'string', path: 'string' }],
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
    messages: listOf<Message>(sound.messages).map(withText).map(withWholeParts),
  }
}

/** Null stands for no text in files of others. One such message would keep the whole chat from being drawn. */
const withText = (message: Message): Message =>
  message.text === null ? { ...message, text: undefined } : message

/** Parts of which only the frame is left can't be drawn. */
function withWholeParts(message: Message): Message {
  const isWhole = (part: MessagePart) =>
    (part.type !== 'tool' || part.tool !== undefined) && (part.type !== 'text' || part.text !== undefined)
  return message.parts?.every(isWhole) === false
    ? { ...message, parts: message.parts.filter(isWhole) }
    : message
}
