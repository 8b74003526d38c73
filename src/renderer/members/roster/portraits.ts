/** A teammate's face follows from its slug alone, so it is the same in every window and on every day. */
import { DEFAULT_MEMBER } from '../../chat/desks/deskThreads'

/** Highlight, base and fill. The first belongs to the product's own assistant. */
const PALETTES = [
  ['#fff4d6', '#f2b84b', '#33250c'],
  ['#dff1ff', '#5aa9f5', '#0f2540'],
  ['#dcfbe9', '#45c98a', '#0d2e20'],
  ['#f1e4ff', '#a981f5', '#241543'],
  ['#ffe3ea', '#f2749a', '#3b1221'],
  ['#d9fbfb', '#39c2c9', '#0b2d31'],
  ['#ffe7d6', '#f58a4f', '#3a1b0b'],
  ['#f2fad2', '#a9c944', '#252d0c'],
] as const

/** Where the glow sits, and three strokes from the faintest to the brightest. */
const SHAPES = [
  { dx: -0.5, dy: -0.6, strokes: ['M7 25Q20 35 33 22', 'M7 20Q19 29 33 16', 'M9 14Q19 22 30 10'] },
  { dx: 0.6, dy: -0.4, strokes: ['M12 32Q5 16 20 6', 'M18 34Q10 18 26 8', 'M25 32Q17 21 31 13'] },
  { dx: 0, dy: 0.7, strokes: ['M6 22Q20 2 34 22', 'M9 27Q20 9 31 27', 'M14 30Q20 18 26 30'] },
  {
    dx: -0.7,
    dy: 0.3,
    strokes: ['M7 14C14 6 24 20 33 13', 'M8 28C16 19 24 34 32 27', 'M5 21C14 11 25 29 35 19'],
  },
  {
    dx: 0.5,
    dy: 0.5,
    strokes: ['M9 27A13 13 0 1 1 30 29', 'M28 17A8.5 8.5 0 1 1 16 12.5', 'M17 23A4.2 4.2 0 1 1 24 19'],
  },
  { dx: 0.3, dy: -0.7, strokes: ['M8 12Q26 14 28 32', 'M32 12Q14 14 12 32', 'M7 24Q20 15 33 24'] },
] as const

const PERIOD_MS = { working: 4100, awake: 7100 }

export type PortraitMotion = keyof typeof PERIOD_MS

export function portraitOf(slug: string) {
  const hash = fnv1a(slug)
  const isReserved = slug === DEFAULT_MEMBER
  const [highlight, base, fill] = PALETTES[isReserved ? 0 : 1 + ((hash >>> 7) % (PALETTES.length - 1))]!
  return { highlight, base, fill, ...SHAPES[isReserved ? 0 : (hash >>> 18) % SHAPES.length]! }
}

/** No two teammates turn in step. */
export function portraitTiming(slug: string, motion: PortraitMotion) {
  const hash = fnv1a(slug)
  const period = PERIOD_MS[motion] + 32 * (hash >>> 27)
  return {
    animationDuration: `${period}ms`,
    animationDelay: `${-Math.round((period * ((hash >>> 18) & 255)) / 256)}ms`,
    animationDirection: hash % 2 ? 'normal' : 'reverse',
  }
}

function fnv1a(text: string): number {
  let hash = 0x811c9dc5
  for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 0x01000193)
  return hash >>> 0
}
