/** Checks that colours come from the tokens, are warm, and are never pure black or white. */
import { basename } from 'node:path'
import { type Finding, finding } from './finding'
import type { SourceLine } from './sourceFiles'

/** Maps each `#rrggbb` to the alphabetically first token with that value. */
export type Tokens = Map<string, string>

type Literal = SourceLine & { color: string }

export const TOKEN_FILES = ['globals.css', 'tokens.css']

const TOKEN = /(--tw-[a-z\d-]+)\s*:\s*(\d{1,3})\s+(\d{1,3})\s+(\d{1,3})\s*;/g
const HEX_LITERAL = /(?<![&\w])#([\da-f]{6}|[\da-f]{3})\b/gi
/** Logos of external services have their own colours. */
const BRAND_GLYPH_FILE = /brand-?icon|logo|\bicons?\b/i
const PURE_HEX = /#(000|000000|fff|ffffff)\b/i
const PURE_RGB = /rgba?\(\s*(0|255)\s*,\s*\1\s*,\s*\1\s*(?:,\s*([\d.]+)(%?)\s*)?\)/gi
const OPACITY_UTILITY = /\b(bg|text|border|ring|fill|stroke|from|to|via)-(white|black)\/\[?0?\.?\d/

export function tokensIn(styles: string): Tokens {
  const tokens: Tokens = new Map()
  for (const [, name = '', ...parts] of styles.matchAll(TOKEN)) {
    const color = `#${parts.map(part => Math.min(255, Number(part)).toString(16).padStart(2, '0')).join('')}`
    if (name <= (tokens.get(color) ?? name)) tokens.set(color, name)
  }
  return tokens
}

export const hexLiterals = (lines: SourceLine[]): Literal[] =>
  lines.flatMap(line =>
    [...line.code.matchAll(HEX_LITERAL)]
      .filter(() => !TOKEN_FILES.includes(basename(line.file)))
      .map(([, digits = '']) => ({
        ...line,
        color: `#${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}`.toLowerCase(),
      })),
  )

export const duplicatedTokens = (literals: Literal[], tokens: Tokens): Finding[] =>
  groupsOf(literals, ({ color }) => tokens.get(color)).map(({ key, first, colors, count, files }) =>
    finding(
      'use-color-token',
      first,
      `${count} hardcoded literal(s) (${colors.join(', ')}) duplicate the existing token \`${key}\` across ${files} file(s) — use the token, not the hex.`,
      { count, files },
    ),
  )

export function foreignAccents(literals: Literal[], tokens: Tokens): Finding[] {
  const foreign = literals.filter(
    ({ color, file }) => !tokens.has(color) && !BRAND_GLYPH_FILE.test(basename(file)) && isCool(color),
  )
  return groupsOf(foreign, ({ color }) => color).map(({ key, first, count, files }) =>
    finding(
      'foreign-accent',
      first,
      `cool blue/purple literal ${key} (×${count}, ${files} file(s)) in a warm-brand app — policy discourages cyan-on-dark / purple-to-blue as an app accent. Confirm it is a brand/system color, not drift.`,
      { count },
    ),
  )
}

export const pureBlackOrWhite = (lines: SourceLine[]): Finding[] =>
  lines
    .filter(({ raw }) => PURE_HEX.test(raw) || (hasSolidPureRgb(raw) && !OPACITY_UTILITY.test(raw)))
    .map(line =>
      finding(
        'no-pure-bw',
        line,
        'solid/high-alpha pure black/white — tint neutrals toward the warm brand hue instead.',
        { snippet: line.raw.trim().slice(0, 120) },
      ),
    )

const hasSolidPureRgb = (text: string) =>
  [...text.matchAll(PURE_RGB)].some(([, , alpha = '1', percent]) => Number(alpha) >= (percent ? 20 : 0.2))

/** Saturated, neither very dark nor very light, and between blue and purple. */
function isCool(color: string): boolean {
  const channel = (at: number) => Number.parseInt(color.slice(at, at + 2), 16)
  const [red, green, blue] = [channel(1), channel(3), channel(5)]
  const [most, least] = [Math.max(red, green, blue), Math.min(red, green, blue)]
  const lightness = (most + least) / 510
  const saturation = (most - least) / (255 - Math.abs(most + least - 255))
  // All hues from 200 to 300 have blue as their strongest channel.
  const hue = most === blue ? 240 + (60 * (red - green)) / (most - least) : 0
  return saturation > 0.3 && hue >= 200 && lightness > 0.12 && lightness < 0.92
}

/** In order of first appearance. */
function groupsOf(literals: Literal[], keyOf: (literal: Literal) => string | undefined) {
  return [...new Set(literals.flatMap(literal => keyOf(literal) ?? []))].map(key => {
    const group = literals.filter(literal => keyOf(literal) === key)
    const colors = [...new Set(group.map(({ color }) => color))]
    return {
      key,
      first: group[0]!,
      colors,
      count: group.length,
      files: new Set(group.map(({ file }) => file)).size,
    }
  })
}
