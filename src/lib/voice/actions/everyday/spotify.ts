import type { Fields } from '../../../base/json/fields'
import type { Desktop } from '../desktop'
import { tell } from '../mac/appleScript'
import { asUrlPart } from '../opening/web'
import { type Done, rowOf } from '../outcome'
import { volumeChange } from '../system/volume'
import { asText } from '../words'

const app = 'Spotify'
const PLAYER_STATE = 'return player state as text'

const VOICE_DESKTOP_SPOTIFY_CONTROLS: Record<string, [label: string, command: string]> = {
  play_pause: ['Toggled Spotify playback', 'playpause'],
  pause: ['Paused Spotify', 'pause'],
  resume: ['Resumed Spotify', 'play'],
  next_track: ['Skipped to next Spotify track', 'next track'],
  previous_track: ['Went to previous Spotify track', 'previous track'],
}

/** A script can't search, so with words the person is shown what they find. */
export async function playSpotify(desktop: Desktop, words: unknown): Promise<Done> {
  const query = asText(words).trim().slice(0, 160)
  if (query) {
    await desktop.openOrdinaryExternal(`https://open.spotify.com/search/${asUrlPart(query)}`)
    return { message: `Opened Spotify search for ${query}.`, app, staged: true }
  }
  return {
    message: 'Spotify is playing.',
    app,
    observed: { playerState: await ask(desktop, 'play', PLAYER_STATE) },
  }
}

export async function controlSpotify(desktop: Desktop, action: string): Promise<Done> {
  const [label, command] = rowOf(VOICE_DESKTOP_SPOTIFY_CONTROLS, action, 'Unsupported Spotify control.', {
    app,
  })
  return {
    message: `${label}.`,
    app,
    observed: { action, playerState: await ask(desktop, command, PLAYER_STATE) },
  }
}

export async function setSpotifyVolume(desktop: Desktop, payload: Fields): Promise<Done> {
  const { lines, levelOf } = volumeChange(payload, 'sound volume', 'set sound volume to')
  const volume = levelOf(await ask(desktop, ...lines, 'return sound volume as text'))
  return { message: `Spotify volume is ${volume}%.`, app, observed: { volume } }
}

const ask = ({ mac }: Desktop, ...lines: string[]) =>
  mac.script(tell(app, 'activate', ...lines), 7000, { app })
