/** How loud the Mac plays, and what it and Spotify share of that. */
import type { Fields } from '../../../base/json/fields'
import { clampInteger } from '../../../base/text/clampInteger'
import type { Desktop } from '../desktop'
import type { Done } from '../outcome'
import { linesOf } from '../words'

/** Many screens and sound devices are only as loud as their own buttons say. */
const HAS_VOLUME =
  'if output volume of (get volume settings) is missing value then error "The volume of this sound output can only be set on the device."'
const UNMUTE = 'set volume without output muted'

export async function setVoiceSystemVolume({ mac }: Desktop, payload: Fields): Promise<Done> {
  const change = volumeChange(payload, '(output volume of (get volume settings))', 'set volume output volume')
  const muting = payload.muted ? 'set volume with output muted' : UNMUTE
  const script = [
    HAS_VOLUME,
    ...(typeof payload.muted === 'boolean' ? [muting] : [...change.lines, UNMUTE]),
    'set nowPlaying to get volume settings',
    'return (output volume of nowPlaying as text) & linefeed & (output muted of nowPlaying as text)',
  ]
  const [level, silence = ''] = linesOf(await mac.script(script, 3000))
  const [volume, muted] = [change.levelOf(level), silence.toLowerCase() === 'true']
  return { message: `System volume is ${muted ? 'muted' : `${volume}%`}.`, observed: { volume, muted } }
}

/** A `volume` wins over a `delta`. `current` is how a script reads the level, and `set` how it sets it. */
export function volumeChange({ volume, delta }: Fields, current: string, set: string) {
  const level = volume === undefined || volume === null ? undefined : clampInteger(volume, 0, 100, 50)
  const relative = [
    `set targetVolume to (${current} + ${clampInteger(delta, -50, 50, 0)})`,
    'if targetVolume < 0 then set targetVolume to 0',
    'if targetVolume > 100 then set targetVolume to 100',
    `${set} targetVolume`,
  ]
  return {
    lines: level === undefined ? relative : [`${set} ${level}`],
    levelOf: (output?: string) => clampInteger(output || undefined, 0, 100, level ?? 50),
  }
}
