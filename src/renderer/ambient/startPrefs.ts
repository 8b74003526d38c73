import { finiteNumber, recordOf, textOf } from '../../lib/base/json/fields'
import { jsonOf } from '../../lib/base/json/json'
import { VOICE_SETTINGS_KEY } from '../voice/settings/voiceSettingsKey'
import { windowStorage } from '../windowStorage'

export type AmbientPreset = 'ambient' | 'night'

const readStored = () => jsonOf(windowStorage.read(VOICE_SETTINGS_KEY) ?? '{}')

/** What a listening session starts with, fresh from the voice settings. The service keeps the numbers within bounds. */
export function readAmbientStartPrefs(projectPath = '') {
  const parsed = readStored()
  const stored = recordOf(parsed)
  const wakeWords = textOf(stored.nightWakeWords)
    .split(/[,\r\n]/)
    .flatMap(word => word.trim() || [])
  const jobs = Number(stored.ambientMaxDelegatedJobs)
  const engine = textOf(stored.nightDeepEngine) || 'auto'
  const deep = {
    engine,
    model: textOf(recordOf(stored.nightDeepModels)[engine] ?? stored.nightDeepModel),
    effort: textOf(stored.nightDeepEffort) || 'high',
    cadenceSec: aboveZero(stored.nightDeepCadenceSec, 60),
  }
  return {
    mic: textOf(stored.nightMic) || 'default',
    wakeWords: wakeWords.length > 0 ? wakeWords : ['maple'],
    preset: readAmbientPreset(),
    quietMinutes: aboveZero(stored.ambientQuietMinutes, 5),
    sleepPlaylist: textOf(stored.ambientSleepPlaylist),
    projectPath,
    maxDelegatedJobs: Number.isInteger(jobs) ? jobs : 3,
    fastEngine: textOf(stored.ambientFastEngine) || 'auto',
    privateMode: stored.ambientPrivateMode === true,
    deep: parsed === undefined ? { engine } : deep,
  }
}

export const readAmbientPreset = (): AmbientPreset =>
  recordOf(readStored()).ambientPreset === 'night' ? 'night' : 'ambient'

export const storeAmbientPreset = (ambientPreset: AmbientPreset): void =>
  windowStorage.write(VOICE_SETTINGS_KEY, JSON.stringify({ ...recordOf(readStored()), ambientPreset }))

function aboveZero(value: unknown, otherwise: number): number {
  const number = finiteNumber(value) ?? 0
  return number > 0 ? number : otherwise
}
