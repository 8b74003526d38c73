/** Opening System Settings takes a while and may fail. Only an attempt that is still live changes anything. */
export interface PrivacySettingsOpen {
  kind: 'ready' | 'opening' | 'failed'
  message: string
  attempts: readonly number[]
}

export type PrivacySettingsAction = { attempt: number } & (
  | { type: 'start' | 'finish' }
  | { type: 'error'; message: string }
)

export const readyToOpen: PrivacySettingsOpen = { kind: 'ready', message: '', attempts: [] }

export function privacySettingsOpenReducer(
  state: PrivacySettingsOpen,
  action: PrivacySettingsAction,
): PrivacySettingsOpen {
  const { attempt } = action
  const isLive = state.attempts.includes(attempt)
  if (action.type === 'start')
    return isLive ? state : { kind: 'opening', message: '', attempts: [...state.attempts, attempt] }
  if (!isLive) return state
  const settled = (message: string) => (message ? 'failed' : 'ready')
  if (action.type === 'error') {
    const { message } = action
    return { ...state, message, kind: state.kind === 'opening' ? 'opening' : settled(message) }
  }
  return {
    ...state,
    kind: settled(state.message),
    attempts: state.attempts.filter(other => other !== attempt),
  }
}
