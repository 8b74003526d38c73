/** What becomes of replies that no turn serves any more, because a reload or a quit cut them off. */
import type { Message, NuvroTurnReceipt } from '../../../../types'
import { addClosingLine } from '../assembly/finalResult'
import { INTERRUPTED_TURN_MARKER, stripInterruptedMarker } from './interruptedText'

export interface FinishNeeds {
  /** How a member's message ends is the members' own affair. */
  finishStream(message: Message): Message
  receipt?: NuvroTurnReceipt
}

/** The very same list when nothing was pending. */
export function finishInterruptedPending(messages: Message[], needs: FinishNeeds): Message[] {
  const finished = messages.map(message => (message.pending ? finishInterrupted(message, needs) : message))
  return finished.every((message, index) => message === messages[index]) ? messages : finished
}

function finishInterrupted(message: Message, { finishStream, receipt }: FinishNeeds): Message {
  if (message.meta?.kind === 'member_stream') return finishStream(message)
  return {
    ...addClosingLine(message, INTERRUPTED_TURN_MARKER),
    pending: false,
    // The old label told of progress.
    statusLabel: message.origin === 'voice' ? 'voice interrupted' : undefined,
    ...(receipt && { receipt }),
  }
}

/**
 * The saved chat with what its draft knows better. The draft may hold only the last messages; of a reply that both hold,
 * a finished one wins, else the longer one.
 */
export function withDraftMessages(stored: Message[], drafted: readonly Message[]): Message[] {
  const known = new Map(drafted.map(message => [message.id, message]))
  const merged = stored.map(message => {
    const draft = known.get(message.id)
    known.delete(message.id)
    return draft && isCutOff(message) && lengthOf(draft) >= lengthOf(message) ? draft : message
  })
  return [...merged, ...known.values()]
}

/** A reply that was cut off may be finished before its draft is taken up; it has no receipt then. */
export const isCutOff = ({ pending, text, receipt }: Message): boolean =>
  pending || (!receipt && text?.includes(INTERRUPTED_TURN_MARKER)) || false

const lengthOf = (message: Message) => stripInterruptedMarker(message.text ?? '').length
