/**
 * How saving the person's judgement goes. Presses may overlap: an attempt that ends late says nothing about the ones
 * after it.
 */
export type OutcomeSave = { pending: readonly number[] } & (
  | { status: 'idle' }
  | { status: 'saving'; id: string; error: string }
  | { status: 'failed'; message: string }
)

export type OutcomeSaveEvent =
  | { type: 'start'; id: string; attempt: number }
  | { type: 'error'; message: string }
  | { type: 'finish'; attempt: number }

export const noOutcomeSave: OutcomeSave = { status: 'idle', pending: [] }

export function outcomeSaveReducer(state: OutcomeSave, event: OutcomeSaveEvent): OutcomeSave {
  const { pending } = state
  switch (event.type) {
    case 'start':
      return { status: 'saving', id: event.id, error: '', pending: [...pending, event.attempt] }
    case 'error':
      return state.status === 'saving'
        ? { ...state, error: event.message }
        : { status: 'failed', message: event.message, pending }
    case 'finish': {
      if (!pending.includes(event.attempt)) return state
      const left = pending.filter(attempt => attempt !== event.attempt)
      const message = errorOf(state)
      return message ? { status: 'failed', message, pending: left } : { status: 'idle', pending: left }
    }
  }
}

/** What went wrong last; empty when nothing did. */
export function errorOf(state: OutcomeSave): string {
  if (state.status === 'saving') return state.error
  return state.status === 'failed' ? state.message : ''
}
