/** What the buttons for speaking are called; the same words are their tooltips. */
export const VOICE_SIGN_IN_HINT = 'Sign in to talk to Nuvro out loud and hear answers back'
export const VOICE_OPEN_CHAT_HINT = 'Open a chat to talk to Nuvro out loud'
export const BACKGROUND_LISTENING_OPTIONS = 'Background listening options'

export interface VoiceButtonState {
  available: boolean
  unavailableLabel?: string
  connecting?: boolean
  active?: boolean
  hasFailed?: boolean
}

export function voiceButtonLabel(state: VoiceButtonState): string {
  if (!state.available) return state.unavailableLabel || 'Voice is getting ready'
  if (state.connecting) return 'Cancel voice connection'
  if (state.active) return 'End the voice conversation'
  return state.hasFailed ? 'Voice stopped. Try talking to Nuvro again' : 'Talk to Nuvro'
}

export interface BackgroundListeningState {
  listening?: boolean
  /** It is starting or stopping. */
  changing?: boolean
  preset?: 'ambient' | 'night'
}

export function backgroundListeningButtonLabel(state: BackgroundListeningState): string {
  if (state.listening) return 'Stop listening in the background'
  if (state.changing) return 'Background listening is changing'
  const effect = state.preset === 'night' ? 'Notes only, no replies' : 'Nuvro answers and starts team work'
  return `Listen in the background · ${effect}`
}
