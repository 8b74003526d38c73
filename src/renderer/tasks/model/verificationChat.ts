/** Before a proof is accepted, an agent checks it afresh in the task's chat. */
import { messageOf } from '../../../lib/base/errors'
import type { TaskActions } from './actions'
import type { TaskBoard } from './board'
import type { TaskBoardItem } from './boardState'
import { contractVerificationMessage } from './prompts'
import type { SendToTaskChat } from './taskChats'

export interface VerificationChatState {
  kind: 'ready' | 'starting' | 'failed'
  /** The attempts in flight. */
  requests: number[]
  message: string | null
}

export type VerificationChatEvent =
  | { type: 'clear' }
  | { type: 'start' | 'finish'; attempt: number }
  | { type: 'fail'; attempt: number; message: string }

export const VERIFICATION_READY: VerificationChatState = { kind: 'ready', requests: [], message: null }

/** A failure during the start shows once its attempt has finished. */
export function verificationChatState(
  state: VerificationChatState,
  event: VerificationChatEvent,
): VerificationChatState {
  const { kind, requests, message } = state
  if (event.type === 'clear') return { kind: kind === 'failed' ? 'ready' : kind, requests, message: null }
  if (event.type === 'start')
    return { kind: 'starting', requests: [...requests, event.attempt], message: null }
  if (!requests.includes(event.attempt)) return state
  if (event.type === 'fail')
    return { kind: kind === 'starting' ? kind : 'failed', requests, message: event.message }
  const others = requests.filter(attempt => attempt !== event.attempt)
  return message && kind !== 'ready'
    ? { kind: 'failed', requests: others, message }
    : { kind: 'ready', requests: others, message: null }
}

export interface VerificationNeeds {
  board: Pick<TaskBoard, 'log' | 'dispatch'>
  actions: Pick<TaskActions, 'startReviewChatFromBoard'>
  sendToChat: SendToTaskChat
}

export function createVerification({ board, actions, sendToChat }: VerificationNeeds) {
  let attempts = 0
  return async function startVerificationChat(
    item: TaskBoardItem,
    tell: (event: VerificationChatEvent) => void,
  ): Promise<void> {
    board.log('verify_chat_started', { lane: item.lane }, item)
    tell({ type: 'clear' })
    const attempt = ++attempts
    const fail = (message: string) => tell({ type: 'fail', attempt, message })
    tell({ type: 'start', attempt })
    try {
      const prompt = (await actions.startReviewChatFromBoard(item))?.contract.codex_prompt
      if (prompt) await sendToChat(item, contractVerificationMessage(prompt), 'verify')
      else fail('Fresh verification chat did not start. Try again before accepting proof.')
    } catch (error) {
      // Nobody checks the proof, so the ticket must go.
      board.dispatch({ type: 'ticketDropped', key: item.key })
      fail(messageOf(error, 'Fresh verification chat did not start.'))
    } finally {
      tell({ type: 'finish', attempt })
    }
  }
}
