/** Whether the end of a turn is worth a notice, and its text. */
import type { TurnDone } from '../../types'
import { capitalizeLabel } from '../base/text/capitalizeLabel'
import { cutText } from '../base/text/plainText'

const LONGEST_TITLE = 60
const LONGEST_BODY = 140
const UNNAMED_CHATS = ['New Session', 'New chat']

export type TurnDoneDecision =
  | { show: false; reason: 'focused' | 'stopped' | 'background' }
  | { show: true; title: string; body: string; needsUser: boolean }

/** `windowFocused` means that the person is looking at exactly this chat. */
export function buildTurnDoneNotice(turn: TurnDone & { windowFocused: boolean }): TurnDoneDecision {
  if (turn.windowFocused) return { show: false, reason: 'focused' }
  if (turn.stopped || turn.status === 'stopped') return { show: false, reason: 'stopped' }
  if (turn.background) return { show: false, reason: 'background' }

  const needsUser = turn.status === 'needs'
  const preview = markdownLine((needsUser && turn.needsUserReason) || turn.replyText || '', LONGEST_BODY)
  return {
    show: true,
    title: `${speaker(turn)} ${needsUser ? 'needs you' : 'finished'}`,
    body: preview || (needsUser ? 'Open Nuvro to answer.' : 'The reply is ready.'),
    needsUser,
  }
}

function speaker({ memberName, threadTitle }: TurnDone): string {
  const name = (memberName ?? '').trim()
  const member = markdownLine(capitalizeLabel(name), LONGEST_TITLE)
  const chat = markdownLine(threadTitle ?? '', LONGEST_TITLE)
  return member || (UNNAMED_CHATS.includes(chat) ? '' : chat) || 'Nuvro'
}

/** In the order of removal. */
const MARKDOWN: readonly [mark: RegExp, kept: string][] = [
  [/```[\s\S]*?```/g, ' '],
  [/`([^`]*)`/g, '$1'],
  [/!\[[^\][]*\]\([^)]*\)/g, ' '],
  [/\[([^\][]*)\]\([^)]*\)/g, '$1'],
  [/^OPTIONS:\s*\[.*$/gm, ' '],
  [/^\s{0,3}(?:#{1,6}\s+|[-*+]\s+|>\s?|\d+\.\s+)/gm, ''],
  [/[*_~]{1,3}([^*_~]+)[*_~]{1,3}/g, '$1'],
  [/\s+/g, ' '],
]

/** Markdown as one line of plain text, cut between words if that loses little. */
function markdownLine(markdown: string, limit: number): string {
  const line = MARKDOWN.reduce((text, [mark, kept]) => text.replace(mark, kept), markdown).trim()
  if (line.length <= limit) return line
  const cut = cutText(line, limit - 1)
  const lastSpace = cut.lastIndexOf(' ')
  return `${(lastSpace > 0.6 * limit ? cut.slice(0, lastSpace) : cut).trimEnd()}…`
}
