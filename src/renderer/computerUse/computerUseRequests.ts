import { type ActionState, withoutId } from '../settings/requests'

export type ComputerUseRequestEvent =
  { type: 'start' | 'finish'; id: number; toggle: boolean } | { type: 'fail'; id: number; message: string }

/** Only a request of the on/off switch makes the panel busy, and only its end frees it. */
export function computerUseRequestsReducer(state: ActionState, event: ComputerUseRequestEvent): ActionState {
  if (event.type === 'start')
    return { isBusy: state.isBusy || event.toggle, error: '', ids: [...state.ids, event.id] }
  if (!state.ids.includes(event.id)) return state
  if (event.type === 'fail') return { ...state, error: event.message }
  return { ...state, isBusy: state.isBusy && !event.toggle, ids: withoutId(state.ids, event.id) }
}
