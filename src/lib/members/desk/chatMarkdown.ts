/** A member's chat as its own runs and people reading the project get it: the standing memory and the latest messages. */
import type { Message, Thread } from '../../../types'
import { recordOf } from '../../base/json/fields'
import { compactPlainText, truncateUtf8 } from '../../base/text/plainText'
import { RUN_CARD } from '../../threads/memberRooms'
import { messageText } from './messageText'

const MESSAGE_LIMIT = 200
const BYTE_LIMIT = 102_400
const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']

export function renderMemberChatMarkdown(thread: Thread, { now = Date.now() } = {}): string {
  const brief = plainLine(thread.nuvroContext?.compressedBrief, 32_768)
  const header = `${brief && `# Standing memory\n\n${brief}\n\n`}# Recent messages\n`
  const blocks: string[] = []
  let bytes = Buffer.byteLength(header) + 1
  for (const message of thread.messages.toReversed()) {
    const text = visibleMessageText(message)
    if (!text) continue
    const speaker = message.role === 'user' ? 'You' : displayNameOf(thread)
    const block = `\n## ${speaker} · ${localTime(dateOf(message, thread, now))}\n\n${text}\n`
    bytes += Buffer.byteLength(block)
    if (bytes > BYTE_LIMIT || blocks.length === MESSAGE_LIMIT) break
    blocks.unshift(block)
  }
  return header + blocks.join('')
}

export const memberThreadHasCommittedMirrorRow = ({ nuvroContext, messages }: Thread): boolean =>
  Boolean(nuvroContext?.teamMember) && messages.some(visibleMessageText)

export const plainLine = (text: unknown, bytes = 16_384): string =>
  truncateUtf8(compactPlainText(text, 2 * bytes), bytes)

function visibleMessageText(message: Message): string {
  const { id, role, pending, meta } = message
  const isCard = id?.startsWith(RUN_CARD) || meta?.kind === 'member_stream'
  return ['user', 'assistant'].includes(role) && !pending && !isCard ? plainLine(messageText(message)) : ''
}

/** A longer title is the chat's subject, not a name. */
function displayNameOf({ title, nuvroContext }: Thread): string {
  const slug = nuvroContext?.teamMember ?? ''
  const words = title.split(/\s+/).filter(Boolean)
  return ((!slug || words.length <= 3) && words.join(' ')) || slug.replaceAll('-', ' ') || 'Assistant'
}

function dateOf(message: Message, thread: Thread, now: number): Date {
  const { createdAt, created_at, timestamp, at, receipt, visualSummary } = recordOf(message)
  const own = [
    createdAt,
    created_at,
    timestamp,
    at,
    recordOf(receipt).created_at,
    recordOf(visualSummary).generatedAt,
  ]
  const dates = [...own, thread.updatedAt, thread.createdAt]
    .filter(Boolean)
    .map(time => new Date(time as string))
  return dates.find(date => !Number.isNaN(date.getTime())) ?? new Date(now)
}

/** The same in every locale: programs read it too. */
function localTime(date: Date): string {
  const hour = date.getHours()
  const clock = `${hour % 12 || 12}:${String(date.getMinutes()).padStart(2, '0')} ${hour < 12 ? 'AM' : 'PM'}`
  return `${MONTHS[date.getMonth()]} ${date.getDate()}, ${date.getFullYear()} ${clock}`
}
