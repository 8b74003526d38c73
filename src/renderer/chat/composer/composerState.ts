/** The two things that a composer waits for: the list of commands, and the skill that a message asks for. */
import type { SlashCommand } from './commands/slashCommands'

export interface ComposerState {
  list: {
    kind: 'idle' | 'loading' | 'ready' | 'error'
    commands: readonly SlashCommand[]
    attempt?: number
    message?: string
  }
  send: {
    kind: 'idle' | 'sending'
    attempt?: number
    /** Why the last skill couldn't be loaded, or empty. */
    message: string
  }
}

export type ComposerAction =
  | { type: 'resetList' | 'clearSendError' }
  | { type: 'loadList' | 'sendStarted' | 'sendFinished'; attempt: number }
  | { type: 'listReady'; attempt: number; commands: readonly SlashCommand[] }
  | { type: 'listFailed' | 'sendFailed'; attempt: number; message: string }

export const initialComposerState: ComposerState = {
  list: { kind: 'idle', commands: [] },
  send: { kind: 'idle', message: '' },
}

/** Ignores what comes of an attempt that is no longer awaited. */
export function composerReducer(state: ComposerState, action: ComposerAction): ComposerState {
  const { list, send } = state
  const { commands } = list
  const isAwaited = 'attempt' in action && list.kind === 'loading' && list.attempt === action.attempt
  const isSending = 'attempt' in action && send.kind === 'sending' && send.attempt === action.attempt
  switch (action.type) {
    case 'resetList':
      return { ...state, list: initialComposerState.list }
    case 'loadList':
      return { ...state, list: { kind: 'loading', commands, attempt: action.attempt } }
    case 'listReady':
      return isAwaited ? { ...state, list: { kind: 'ready', commands: action.commands } } : state
    case 'listFailed':
      return isAwaited ? { ...state, list: { kind: 'error', commands, message: action.message } } : state
    case 'sendStarted':
      return send.kind === 'idle'
        ? { ...state, send: { kind: 'sending', attempt: action.attempt, message: '' } }
        : state
    case 'sendFailed':
      return isSending ? { ...state, send: { ...send, message: action.message } } : state
    case 'sendFinished':
      return isSending ? { ...state, send: { kind: 'idle', message: send.message } } : state
    case 'clearSendError':
      return send.message ? { ...state, send: { ...send, message: '' } } : state
  }
}
