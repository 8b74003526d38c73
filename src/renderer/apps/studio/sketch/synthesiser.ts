/** The built-in sound of a drawing, and the file that Ableton gets. */
import { BAR_SECONDS, type Drawing, hasNote, isBuiltInVoice, isLine, POINTS } from './drawing'

export const SAMPLE_RATE = 44_100

/** Two octaves of the natural minor scale, in semitones. */
export const SCALE = [0, 2, 3, 5, 7, 8, 10, 12, 14, 15, 17, 19, 20, 22, 24]

const POINTS_A_SECOND = POINTS / BAR_SECONDS
const RISE_SECONDS = 0.025
const FALL_SECONDS = 0.08

const { sin, exp, PI } = Math
const round = (phase: number) =>
  0.65 * sin(phase + 0.4 * sin(2 * phase)) + 0.18 * sin(2.002 * phase) + 0.12 * sin(0.998 * phase)
const bell = (phase: number, age: number) =>
  0.7 * sin(phase + 1.8 * exp(-1.3 * age) * sin(2 * phase)) + 0.1 * sin(3 * phase)

const VOICES = {
  bass: { root: 24, cutoffHz: 1400, wave: round },
  warm: { root: 48, cutoffHz: 2200, wave: round },
  glass: { root: 48, cutoffHz: 6000, wave: bell },
}

export function renderDrawing({ points, voice }: Drawing): Float32Array<ArrayBuffer> {
  if (!isLine(points) || !hasNote(points)) throw new Error('Draw a line first.')
  if (!isBuiltInVoice(voice)) throw new Error('Choose a sound.')
  const { root, cutoffHz, wave } = VOICES[voice]
  const smoothing = 1 - exp((-2 * PI * cutoffHz) / SAMPLE_RATE)
  const frequencies = SCALE.map(degree => 440 * 2 ** ((root + degree - 69) / 12))
  /** For each point, the start and end of the run of notes around it. */
  const segments = points.map((_, at) => ({
    start: (points.lastIndexOf(null, at) + 1) / POINTS_A_SECOND,
    end: [...points, null].indexOf(null, at) / POINTS_A_SECOND,
  }))
  let phase = 0
  let filtered = 0

  return new Float32Array(BAR_SECONDS * SAMPLE_RATE).map((_, sample) => {
    const time = sample / SAMPLE_RATE
    const position = time * POINTS_A_SECOND
    const at = Math.floor(position)
    const point = points[at] ?? null
    if (point === null) {
      filtered *= 0.96
      return 0.2 * filtered
    }
    const { start, end } = segments[at]!
    const height = point + ((points[at + 1] ?? point) - point) * (position - at)
    phase += (2 * PI * frequencies[Math.round((1 - height) * (SCALE.length - 1))]!) / SAMPLE_RATE
    const envelope = Math.min(1, (time - start) / RISE_SECONDS, (end - time) / FALL_SECONDS)
    filtered += smoothing * (wave(phase, time - start) * envelope - filtered)
    return 0.25 * filtered
  })
}

/** Mono, 16 bits. */
export function encodeWav(samples: Float32Array): Uint8Array {
  const bytes = new Uint8Array(44 + samples.length * 2)
  const file = new DataView(bytes.buffer)
  const words = (at: number, text: string) => bytes.set(new TextEncoder().encode(text), at)
  words(0, 'RIFF')
  file.setUint32(4, bytes.length - 8, true)
  words(8, 'WAVEfmt ')
  file.setUint32(16, 16, true)
  file.setUint16(20, 1, true) // PCM
  file.setUint16(22, 1, true) // channels
  file.setUint32(24, SAMPLE_RATE, true)
  file.setUint32(28, SAMPLE_RATE * 2, true) // bytes a second
  file.setUint16(32, 2, true) // bytes a sample
  file.setUint16(34, 16, true)
  words(36, 'data')
  file.setUint32(40, samples.length * 2, true)
  for (const [at, sample] of samples.entries())
    file.setInt16(44 + at * 2, Math.round(Math.max(-1, Math.min(1, sample)) * 32_767), true)
  return bytes
}

export const asBase64 = (bytes: Uint8Array): string =>
  btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join(''))
