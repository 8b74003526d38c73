import type { VoiceRealtimeModel } from '../../../types'

/** This model has its own route and dialect. All others are realtime models. */
export const LIVE_MODEL = 'gpt-live-1'

export const VOICE_MODELS: readonly VoiceRealtimeModel[] = [
  LIVE_MODEL,
  'gpt-realtime-2.1-mini',
  'gpt-realtime',
  'gpt-realtime-2',
]

export const isVoiceModel = (id: unknown): id is VoiceRealtimeModel =>
  VOICE_MODELS.some(model => model === id)
