/** The night preset's one playlist, which is paused for good once the room has been silent for a while. */
import { isListening, type LaneContext } from '../session'
import type { Music } from './music'

export type Night = ReturnType<typeof createNight>

export function createNight({ session, timings, day, isoNow, emit, logEvent }: LaneContext, music: Music) {
  let timer: NodeJS.Timeout | undefined
  let quietAt: string | null = null

  function armQuietTimer(): void {
    if (session.settings.preset !== 'night' || !isListening(session) || quietAt) return
    clearTimeout(timer)
    timer = setTimeout(goQuiet, timings.quietAfterMs ?? session.settings.quietAfterMs)
  }

  function goQuiet(): void {
    // The listener is restarting. Without a retry, the music would play all night.
    if (!isListening(session)) return void timer?.refresh()
    quietAt = isoNow()
    logEvent('quiet', { ok: true })
    emit()
    void music.hush()
  }

  return {
    armQuietTimer,
    quietAt: () => quietAt,
    stop: () => clearTimeout(timer),

    async start(): Promise<void> {
      const { preset, privateMode, sleepPlaylist: query } = session.settings
      if (preset !== 'night' || privateMode) return
      armQuietTimer()
      if (!query) return
      await music.runAndRemember({ action: 'play', query }, { errorEvent: 'sleep_playlist_error' })
      if (isListening(session)) day.save()
    },
  }
}
