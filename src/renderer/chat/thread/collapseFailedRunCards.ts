/** An always-on member that fails again and again for the same reason says so once, with a count. */
import type { Message } from '../../../types'

const BARE_EXIT = /^Failed: exited \d+\. Nothing changed\.$/
const NO_RESULT = 'The engine stopped before reporting a result.'

export function collapseFailedRunCards(messages: readonly Message[]): Message[] {
  const shown: Message[] = []
  let previous: Message | undefined
  let count = 0
  for (const message of messages) {
    if (!isFailedRun(message)) {
      shown.push(message)
      previous = undefined
      continue
    }
    const isRepeat = previous !== undefined && isSameFailure(previous, message)
    count = isRepeat ? count + 1 : 1
    previous = message
    if (isRepeat) shown.pop()
    shown.push(withCount(message, count))
  }
  return shown
}

const isFailedRun = ({ role, meta, toolCalls = [], text }: Message): boolean =>
  role === 'assistant' &&
  meta?.kind === 'member_stream' &&
  meta.final === true &&
  meta.memberRun?.owner === 'main' &&
  meta.memberRun.status === 'failed' &&
  toolCalls.length === 0 &&
  Boolean(text)

const isSameFailure = (one: Message, other: Message): boolean =>
  one.meta?.memberRun?.slug === other.meta?.memberRun?.slug &&
  one.statusLabel === other.statusLabel &&
  one.text === other.text

function withCount(message: Message, count: number): Message {
  const text = BARE_EXIT.test(message.text ?? '') ? NO_RESULT : message.text
  if (count === 1 && text === message.text) return message
  const { meta } = message
  const card = meta?.memberWorkCard
  return {
    ...message,
    text,
    // The row is drawn from its parts, where it has any.
    ...(message.parts && { parts: undefined }),
    statusLabel: count > 1 ? `${count} failed attempts` : message.statusLabel,
    ...(card && { meta: { ...meta, memberWorkCard: { ...card, result: text ?? null } } }),
  }
}
