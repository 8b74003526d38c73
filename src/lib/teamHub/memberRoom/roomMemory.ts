/** What a member is reminded of: its room, with the older small talk folded away. */
import type { MemberIdentity, Message } from '../../../types'
import { foldToBudget, listed, OLDER_WORK_NOTE } from '../commander/context/foldToBudget'
import { cut, TASK_CODE } from '../commander/text'
import { anyOf } from '../commands/commandWords'

const SUMMARY_ID = 'member_room_compressed_'
const SUMMARY_HEAD = 'Member room context compressed by token budget.'
const WORK_LABEL = /Alive|Task (?:created|started|update|thread)|Member room/i
const WORK_WORDS = anyOf(
  'task created|started|owner|status|thread|linked task ledger|proof|receipt|needs you|blocked|failed|done',
  'mission|goal|alive|wake|loop',
)
const WORK_STATE = anyOf(
  'the work (?:finished|needs|stopped)|the result is ready|still waiting|task created|started|status|proof',
  'receipt|needs you|blocked|failed|done|wake|loop',
)

export const roomMessageText = ({ text, parts = [] }: Message): string =>
  cut(text || parts.flatMap(part => (part.type === 'text' ? part.text : [])).join('\n'), 4000)

export const compressMemberRoomMessages = (
  threadKey: string,
  messages: readonly Message[],
  budget = 5200,
  tail = 14,
  memberIdentity?: MemberIdentity,
): readonly Message[] =>
  foldToBudget(messages, {
    budget,
    tail,
    textOf: roomMessageText,
    isWork,
    isSpared: ({ meta }) => Boolean(meta?.voiceTranscript),
    withSummary: (kept, folded) => [
      {
        id: `${SUMMARY_ID}${threadKey.replace(/[^\w-]/g, '_').slice(0, 80) || 'thread'}_${messages.length}`,
        role: 'assistant',
        origin: 'task',
        statusLabel: 'Compacted',
        createdAt: folded[0]!.createdAt,
        text: summaryOf(folded),
        ...(memberIdentity && { meta: { kind: 'member_room_compacted', memberIdentity } }),
      },
      ...kept,
    ],
  })

const isSummary = ({ id, text }: Message) =>
  id.startsWith(SUMMARY_ID) || Boolean(text?.startsWith(SUMMARY_HEAD))

function isWork(message: Message): boolean {
  const { meta, statusLabel = '' } = message
  if (isSummary(message)) return false
  if (meta?.kind?.startsWith('task_') || meta?.supervisorDecision || WORK_LABEL.test(statusLabel)) return true
  const text = roomMessageText(message)
  return TASK_CODE.test(text) || WORK_WORDS.test(text)
}

function summaryOf(folded: Message[]): string {
  const statuses = folded.flatMap(({ meta }) => cut(meta?.taskStatus, 120) || [])
  const workLines = folded
    .map(message => cut(roomMessageText(message), 160))
    .filter(line => WORK_STATE.test(line))
  const asks = folded.flatMap(
    message => (message.role === 'user' && cut(roomMessageText(message), 140)) || [],
  )
  return [
    SUMMARY_HEAD,
    `Older messages compressed: ${folded.filter(message => !isSummary(message)).length}.`,
    ...listed('Recent work states:', (statuses.length > 0 ? statuses : workLines).slice(-8)),
    ...listed('Recent older asks:', asks.slice(-5)),
    OLDER_WORK_NOTE,
  ].join('\n')
}
