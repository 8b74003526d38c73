/** Arithmetic with colours written as #rrggbb. */

type Channels = [red: number, green: number, blue: number]

export function channelsOf(color: string): Channels {
  const digits = color.slice(1)
  const pairs = digits.length === 3 ? [...digits].map(digit => digit + digit) : digits.match(/../g)!
  return pairs.map(pair => Number.parseInt(pair, 16)) as Channels
}

const hexOf = (channels: number[]): string =>
  `#${channels.map(value => Math.round(value).toString(16).padStart(2, '0')).join('')}`

/** Computes each channel of a colour from the same channels of others. */
export function byChannel(colors: string[], work: (...values: number[]) => number): string {
  const channels = colors.map(channelsOf)
  return hexOf([0, 1, 2].map(at => work(...channels.map(each => each[at]!))))
}

const mix = (from: string, to: string, share: number) => byChannel([from, to], (a, b) => a + (b - a) * share)

/** A colour's relative luminance, from 0 for black to 1 for white. */
export function luminance(color: string): number {
  const [red, green, blue] = channelsOf(color).map(channel => {
    const value = channel / 255
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
  }) as Channels
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** From 1 for two equal colours to 21 for black on white. */
export function contrast(one: string, other: string): number {
  const [darker, lighter] = [luminance(one), luminance(other)].sort((a, b) => a - b) as [number, number]
  return (lighter + 0.05) / (darker + 0.05)
}

/** The colour itself if it is readable, else the nearest lighter or darker one that is. */
export function readable(color: string, backgrounds: [string, ...string[]], floor: number): string {
  const target =
    contrast('#ffffff', backgrounds[0]) > contrast('#000000', backgrounds[0]) ? '#ffffff' : '#000000'
  for (let percent = 0; percent <= 100; percent++) {
    const tried = mix(color, target, percent / 100)
    if (backgrounds.every(background => contrast(tried, background) >= floor)) return tried
  }
  return target
}

/** Relates a colour to `next` as `shade` relates to `anchor`: slightly darker stays slightly darker. */
export const related = (shade: string, anchor: string, next: string): string =>
  byChannel([shade, anchor, next], (value, from, to) =>
    value >= from ? to + ((255 - to) * (value - from)) / (255 - from || 1) : (to * value) / (from || 1),
  )

export const translucent = (color: string, alpha: number): string =>
  `rgba(${channelsOf(color).join(', ')}, ${alpha})`
