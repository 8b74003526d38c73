/** Computes the colours that a look doesn't set, so that those that it does set stay readable. */
import { byChannel, contrast, luminance, readable } from './colors'
import { derivedNames, type Look, type Palette, palettes, type Theme } from './registry'

/** On a colour with more luminance, black is easier to read than white. */
const LIGHT_FROM = 0.179

export const isLight = (color: string): boolean => luminance(color) > LIGHT_FROM

/** The theme that a look fixes. Its background colour counts more than its base. */
export function themeOf({ base, colors }: Look): Theme | null {
  if (colors?.background) return isLight(colors.background) ? 'paper' : 'coffee'
  return base ?? null
}

const betweenGroundAndInk = ['surface', 'surface-control', 'line', 'ink-2', ...derivedNames] as const

export function derive(look: Look, fallback: Theme = 'coffee'): Palette {
  const pinned = themeOf(look)
  const reference = palettes[pinned ?? fallback]
  const set: Partial<Palette> = look.colors ?? {}
  const colors: Palette = { ...reference, ...set }

  if (set.background || set.ink) {
    for (const name of betweenGroundAndInk) {
      if (!set[name]) colors[name] = samePosition(name, reference, colors)
    }
  }
  for (const name of ['surface', 'surface-control'] as const) {
    if (!set[name] && contrast(colors.ink, colors[name]) < 4.5) colors[name] = colors.background
  }
  const { background, surface } = colors
  if (!set.ink) colors.ink = readable(colors.ink, [background, surface, colors['surface-control']], 4.5)
  if (!set['ink-2']) colors['ink-2'] = readable(colors['ink-2'], [background, surface], 3)

  // A colour used in both themes keeps its hue, and only its brightness changes.
  if (!pinned) {
    for (const name of ['accent', 'danger', 'success', 'gold'] as const) {
      if (set[name]) colors[name] = readable(colors[name], [background], 3)
    }
  }
  return colors
}

/** Moves a colour to the same relative position between the new background and ink as between the old ones. */
function samePosition(name: keyof Palette, reference: Palette, { background, ink }: Palette): string {
  return byChannel(
    [reference[name], reference.background, reference.ink, background, ink],
    (shade, oldGround, oldInk, ground, text) => {
      const step = (shade! - oldGround!) / (oldInk! - oldGround!)
      return Math.min(255, Math.max(0, ground! + (text! - ground!) * step))
    },
  )
}
