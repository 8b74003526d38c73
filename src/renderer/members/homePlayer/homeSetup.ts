/** The requests with which the teammate on this computer is set up, and putting that off. */
import { windowStorage } from '../../windowStorage'

const NOT_NOW_KEY = 'tarquen:home-player-not-now:v1'
const NOT_NOW_MS = 604_800_000

export { HOME_PLAYER_NAME } from '../../../lib/homePlayer/identity'

export type HomeSetupState = { pending: readonly string[] } & (
  | { kind: 'idle' | 'working' }
  | { kind: 'failed'; message: string }
)

export type HomeSetupAction = { id: string } & (
  | { type: 'start' | 'end' }
  | { type: 'failed'; message: string }
)

/** A failure stays until the next start, whatever ends well after it. */
export function homeSetupReducer(state: HomeSetupState, action: HomeSetupAction): HomeSetupState {
  if (action.type === 'start') return { kind: 'working', pending: [...state.pending, action.id] }
  if (!state.pending.includes(action.id)) return state
  const pending = state.pending.filter(id => id !== action.id)
  if (action.type === 'failed') return { kind: 'failed', message: action.message, pending }
  return state.kind === 'failed' ? { ...state, pending } : { kind: 'idle', pending }
}

export const homePlayerSnoozed = (): boolean => Number(windowStorage.read(NOT_NOW_KEY)) > Date.now()

export const snoozeHomePlayer = (): void => windowStorage.write(NOT_NOW_KEY, String(Date.now() + NOT_NOW_MS))
