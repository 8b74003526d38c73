/** The person's choices for talking and for background listening. Whatever is stored, each field comes out usable. */
import { type Fields, finiteNumber, recordOf, trimmedTextOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import { clampInteger } from '../../../lib/base/text/clampInteger'
import { cutText } from '../../../lib/base/text/plainText'
import { LIVE_MODEL, VOICE_MODELS } from '../../../lib/voice/session/models'
import type { VoiceRealtimeModel, VoiceSettings } from '../../../types'
import { windowStorage } from '../../windowStorage'
import { DEFAULT_VOICE } from '../session/config'
import { VOICE_SETTINGS_KEY } from './voiceSettingsKey'

const LIVE_VOICES = [DEFAULT_VOICE, 'cedar']
const REALTIME_VOICES = [
  ...LIVE_VOICES,
  'alloy',
  'ash',
  'ballad',
  'coral',
  'echo',
  'sage',
  'shimmer',
  'verse',
]
const DEEP_MODELS = { claude: /^claude/i, codex: /^(gpt|o\d|codex)/i, nuvro: /^nuvro:(pro|max)$/ }

const listeners = new Set<(settings: VoiceSettings) => void>()

export const voicesOf = (model: VoiceRealtimeModel) => (model === LIVE_MODEL ? LIVE_VOICES : REALTIME_VOICES)

/** Read anew each time, as other windows and background listening also write them. */
export const readVoiceSettings = () =>
  normalizeVoiceSettings(jsonOf(windowStorage.read(VOICE_SETTINGS_KEY) ?? ''))

export function changeVoiceSettings(change: Partial<VoiceSettings>): Required<VoiceSettings> {
  const settings = normalizeVoiceSettings({ ...readVoiceSettings(), ...change })
  windowStorage.write(VOICE_SETTINGS_KEY, JSON.stringify(settings))
  for (const listener of listeners) listener(settings)
  return settings
}

export function onVoiceSettingsChange(listener: (settings: VoiceSettings) => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export function normalizeVoiceSettings(value: unknown): Required<VoiceSettings> {
  const stored = recordOf(value)
  const model = oneOf(stored.model, VOICE_MODELS)
  const jobs = finiteNumber(stored.ambientMaxDelegatedJobs) ?? -1
  return {
    model,
    voice: oneOf(stored.voice, voicesOf(model)),
    speed: clampInteger((finiteNumber(stored.speed) ?? 1) * 20, 15, 30, 20) / 20,
    nightMic: cut(stored.nightMic, 120) || 'default',
    nightWakeWords: cut(stored.nightWakeWords, 300) || 'maple',
    ambientFastEngine: oneOf(stored.ambientFastEngine, ['auto', 'claude', 'nuvro']),
    nightDeepEngine: oneOf(stored.nightDeepEngine, ['auto', 'claude', 'codex', 'nuvro', 'off']),
    nightDeepModels: {
      claude: deepModel(stored, 'claude'),
      codex: deepModel(stored, 'codex'),
      nuvro: deepModel(stored, 'nuvro'),
    },
    ambientPrivateMode: stored.ambientPrivateMode === true,
    nightDeepEffort: oneOf(stored.nightDeepEffort, ['high', 'low', 'medium', 'xhigh', 'max']),
    nightDeepCadenceSec: positive(stored.nightDeepCadenceSec, 15, 600) ?? 60,
    ambientPreset: oneOf(trimmedTextOf(stored.ambientPreset).toLowerCase(), ['ambient', 'night'] as const),
    ambientQuietMinutes: positive(stored.ambientQuietMinutes, 1, 180) ?? 5,
    ambientSleepPlaylist: cut(stored.ambientSleepPlaylist, 200),
    ambientMaxDelegatedJobs: Number.isInteger(jobs) && jobs >= 0 ? Math.min(jobs, 20) : 3,
  }
}

/** The first choice is the default. */
const oneOf = <Choice>(value: unknown, choices: readonly Choice[]): Choice =>
  choices.find(choice => choice === value) ?? choices[0]!

const cut = (value: unknown, longest: number) => cutText(trimmedTextOf(value), longest)

const positive = (value: unknown, least: number, most: number) =>
  (finiteNumber(value) ?? 0) > 0 ? clampInteger(value, least, most, least) : undefined

/** Earlier versions had one model for all engines. */
function deepModel(stored: Fields, engine: keyof typeof DEEP_MODELS): string {
  const own = recordOf(stored.nightDeepModels)[engine]
  const model = cut(typeof own === 'string' ? own : stored.nightDeepModel, 64)
  return DEEP_MODELS[engine].test(model) ? model : ''
}
