import type { NightModeStatus } from '../../../types'

/** The echo canceller takes a moment to learn a new utterance. */
const ONSET_MS = 150
const HOLD_MS = 180

/** Reports, once for each utterance, that the person's voice has been well above the room's noise for long enough. */
export function createSpeechInterruptionDetector() {
  let floor = 0.004
  let speech: { id?: number; seenAt: number; loudSince?: number; hasFired?: boolean } | undefined

  return (loudness: number, status: Pick<NightModeStatus, 'speaking' | 'speechId'>, now: number): boolean => {
    if (!status.speaking) {
      // Only while we are silent: our own voice must not raise the threshold.
      floor = Math.min(0.02, Math.max(0.002, 0.95 * floor + 0.05 * loudness))
      speech = undefined
      return false
    }
    if (!speech || speech.id !== status.speechId) speech = { id: status.speechId, seenAt: now }
    if (speech.hasFired || now - speech.seenAt < ONSET_MS) return false
    speech.loudSince = loudness < Math.max(0.018, 3 * floor) ? undefined : (speech.loudSince ?? now)
    speech.hasFired = now - (speech.loudSince ?? now) >= HOLD_MS
    return speech.hasFired
  }
}
