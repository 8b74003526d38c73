/** Turns a look into variables and attributes for a page's document element. */
import type { InterfaceCss } from '../../types'
import { channelsOf, readable, related, translucent } from './colors'
import { derive, themeOf } from './derive'
import { type ColorName, derivedNames, type Look, palettes, registry, type Theme } from './registry'

type Variables = Record<string, string>

const grounds: ColorName[] = ['background', 'surface', 'surface-control', 'line', 'ink']

export function interfaceToCss(look: Look): InterfaceCss {
  const theme = themeOf(look)
  const hasColors = Object.keys(look.colors ?? {}).length > 0
  const vars: Variables = {
    ...(hasColors && colorVariables(look, theme ?? 'coffee')),
    ...fontVariables(look),
    ...cornerVariables(look),
  }
  return {
    theme,
    vars,
    attrs: attributes(look),
    // The window's own theme applies, so each theme gets its variables.
    ...(!theme && hasColors && { lightVars: { ...vars, ...colorVariables(look, 'paper') } }),
  }
}

function attributes({ colors, parts }: Look): Variables {
  const attrs: Variables = {}
  if (grounds.some(name => colors?.[name])) attrs['data-if-colors'] = 'surface'
  else if (colors?.accent) attrs['data-if-colors'] = 'accent'
  for (const [part, options] of Object.entries(parts ?? {})) {
    for (const [option, value] of Object.entries(options)) attrs[`data-if-${part}-${option}`] = value
  }
  return attrs
}

function fontVariables({ font }: Look): Variables {
  if (!font) return {}
  return { '--if-font': registry.fonts[font], '--font-sans': registry.fonts[font] }
}

const radii = { control: 6, chip: 8, card: 12, window: 16, pixel: 1 }

function cornerVariables({ corner }: Look): Variables {
  if (!corner) return {}
  const factor = registry.corners[corner]
  const scaled = Object.entries(radii).map(([name, radius]) => [`--radius-${name}`, `${radius * factor}px`])
  return { '--if-corner': String(factor), ...Object.fromEntries(scaled) }
}

/** Shades of the accent in the two palettes, and how transparent colours are. */
const shades = {
  coffee: {
    accentHover: '#d97706',
    accentInk: '#f8b94d',
    goldInk: palettes.coffee.gold,
    accentSoft: 0.11,
    accentLine: 0.42,
    glow: 0.16,
    grid: 0.06,
    soft: { success: 0.14, danger: 0.14, gold: 0.14 },
    overlay: { of: 'background', alpha: 0.78 },
    scrim: { of: 'background', alpha: 0.52 },
  },
  paper: {
    accentHover: '#c2410c',
    accentInk: '#9a3f0f',
    goldInk: '#6e4a0c',
    accentSoft: 0.1,
    accentLine: 0.34,
    glow: 0.14,
    grid: 0.08,
    soft: { success: 0.12, danger: 0.12, gold: 0.16 },
    overlay: { of: 'ink', alpha: 0.68 },
    scrim: { of: 'ink', alpha: 0.38 },
  },
} as const

function colorVariables(look: Look, fallback: Theme): Variables {
  const theme = themeOf(look) ?? fallback
  const colors = derive(look, fallback)
  const reference = palettes[theme]
  const shade = shades[theme]
  const set = look.colors ?? {}
  const vars: Variables = {}

  if (set['ink-2'] || grounds.some(name => set[name])) {
    for (const name of [...grounds, 'ink-2', ...derivedNames] as const) vars[`--${name}`] = colors[name]
    vars['--surface-translucent'] = translucent(colors.surface, 0.96)
    vars['--grid-line'] = translucent(colors.ink, shade.grid)
    vars['--overlay'] = translucent(colors[shade.overlay.of], shade.overlay.alpha)
    vars['--scrim'] = translucent(colors[shade.scrim.of], shade.scrim.alpha)
    Object.assign(
      vars,
      channelVariables({
        'ink-950': colors.background,
        'ink-900': colors.background,
        'ink-800': colors.surface,
        'ink-700': colors['surface-inset'],
        'ink-600': colors.line,
        'ink-500': colors['line-strong'],
        'fg-default': colors.ink,
        'fg-dim': colors['ink-2'],
        'fg-muted': colors['ink-3'],
        'card-border': colors.line,
        'card-tint': colors.surface,
      }),
    )
  }

  if (set.accent) {
    const { accent } = colors
    const hover = related(shade.accentHover, reference.accent, accent)
    const ink = related(shade.accentInk, reference.accent, accent)
    const onAccent = readable('#17130f', [accent], 4.5)
    Object.assign(vars, {
      '--accent': accent,
      '--accent-hover': hover,
      '--accent-ink': ink,
      '--accent-soft': translucent(accent, shade.accentSoft),
      '--accent-line': translucent(accent, shade.accentLine),
      '--accent-sidebar-glow': translucent(accent, shade.glow),
      '--on-accent': onAccent,
      ...channelVariables({
        'accent-default': accent,
        'accent-hover': hover,
        'accent-light': ink,
        'on-accent': onAccent,
      }),
    })
  }

  for (const name of ['success', 'danger', 'gold'] as const) {
    if (!set[name]) continue
    vars[`--${name}`] = colors[name]
    vars[`--${name}-soft`] = translucent(colors[name], shade.soft[name])
    if (name !== 'danger') Object.assign(vars, channelVariables({ [name]: colors[name] }))
  }
  if (set.gold) vars['--gold-ink'] = related(shade.goldInk, reference.gold, colors.gold)
  return vars
}

/** Separate channels, for styles that add their own alpha. */
const channelVariables = (colors: Variables): Variables =>
  Object.fromEntries(
    Object.entries(colors).map(([name, color]) => [`--tw-${name}`, channelsOf(color).join(' ')]),
  )
