/** One bar, drawn as a line. */
import { recordOf, textOf } from '../../../../lib/base/json/fields'
import { jsonOf } from '../../../../lib/base/json/json'

export const POINTS = 64
export const BAR_SECONDS = 4
export const BUILT_IN_VOICES = ['warm', 'glass', 'bass'] as const

/** A rest, or a height from 0 (the top, the highest note) to 1. */
export type Point = number | null

export interface Drawing {
  points: Point[]
  /** A built-in voice, or an instrument as `source:id`. */
  voice: string
}

export const EMPTY_DRAWING: Drawing = { points: Array(POINTS).fill(null), voice: 'warm' }

export const isBuiltInVoice = (voice: string): voice is (typeof BUILT_IN_VOICES)[number] =>
  BUILT_IN_VOICES.some(name => name === voice)

export function instrumentOf(voice: string) {
  const [, source, soundId] = /^(serum|ableton):(.*)$/s.exec(voice) ?? []
  return source ? { source, soundId } : undefined
}

export const hasNote = (points: Point[]): boolean => points.some(point => point !== null)

export const isLine = (points: unknown): points is Point[] =>
  Array.isArray(points) &&
  points.length === POINTS &&
  points.every(point => point === null || (typeof point === 'number' && point >= 0 && point <= 1))

export const asHeight = (value: number): number => Math.round(Math.min(1, Math.max(0, value)) * 1000) / 1000

/** Equal for the same line in the same voice. */
export const keyOf = ({ voice, points }: Drawing): string => JSON.stringify([voice, points])

export function storedDrawing(text: string | null): Drawing {
  const { version, points, voice: stored } = recordOf(jsonOf(text ?? ''))
  if (version !== 1 || !isLine(points)) return EMPTY_DRAWING
  const voice = textOf(stored)
  return {
    points,
    voice: voice.length < 512 && (isBuiltInVoice(voice) || instrumentOf(voice)) ? voice : 'warm',
  }
}

/** The pointer's position: the point in the bar, and the height. A height of null erases. */
export type Touch = { at: number; height: Point }

/** A fast movement skips points: they are put on the straight line between two touches. */
export function withStroke(points: Point[], from: Touch, to: Touch): Point[] {
  return points.map((point, at) => {
    if (at < Math.min(from.at, to.at) || at > Math.max(from.at, to.at)) return point
    if (from.height === null || to.height === null) return null
    const share = from.at === to.at ? 1 : (at - from.at) / (to.at - from.at)
    return asHeight(from.height + (to.height - from.height) * share)
  })
}
