import type { VoiceRealtimeModel } from '../../../types'

/** It has a route and a dialect of its own. All others are the realtime models. */
export const LIVE_MODEL = 'gpt-live-1'

export const VOICE_MODELS: readonly VoiceRealtimeModel[] = [
  LIVE_MODEL,
  'gpt-realtime-2.1-mini',
  'gpt-realtime',
  'gpt-realtime-2',
]

export const isVoiceModel = (id: unknown): id is VoiceRealtimeModel =>
  VOICE_MODELS.some(model => model === id)
