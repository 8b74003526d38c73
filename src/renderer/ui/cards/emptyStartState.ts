interface Draft {
  draft: string
  /** How many have been started from this card. */
  count: number
  hasFailed: boolean
}

export type EmptyStartState =
  ({ step: 'ready' | 'starting' } & Draft) | { step: 'started'; request: string; count: number }

export type EmptyStartAction = { edit: string } | 'start' | 'success' | 'failure' | 'again'

export const firstState: EmptyStartState = { step: 'ready', draft: '', count: 0, hasFailed: false }

/** An action that doesn't fit the state changes nothing. */
export function emptyStartState(state: EmptyStartState, action: EmptyStartAction): EmptyStartState {
  if (state.step === 'started') return action === 'again' ? { ...firstState, count: state.count } : state
  if (state.step === 'starting') {
    if (action === 'success') return { step: 'started', request: state.draft.trim(), count: state.count + 1 }
    return action === 'failure' ? { ...state, step: 'ready', hasFailed: true } : state
  }
  if (action === 'start') return state.draft.trim() ? { ...state, step: 'starting', hasFailed: false } : state
  return typeof action === 'object' ? { ...state, draft: action.edit } : state
}
