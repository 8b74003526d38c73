import type { AppChartSeries } from '../../../../types'

/** Round values that cover all numbers and zero, in ascending order. */
export function axisTicks(series: AppChartSeries[]): number[] {
  let [low, high] = [0, 0]
  for (const { value } of series.flatMap(({ points }) => points))
    [low, high] = [Math.min(low, value), Math.max(high, value)]
  const rough = Math.max(high / 4 - low / 4 || 1, 1e-9)
  const magnitude = 10 ** Math.floor(Math.log10(rough))
  const step = magnitude * ([1, 2, 5].find(factor => factor * magnitude >= rough) ?? 10)
  const first = Math.floor(low / step)
  const count = Math.max(1, Math.ceil(high / step) - first) + 1
  return Array.from({ length: count }, (_, index) => (first + index) * step)
}

/** The positions along the axis. Series share equal labels; a label repeated within a series gets several positions. */
export function axisPlaces(series: AppChartSeries[]): { labels: string[]; placesOf: number[][] } {
  const labels: string[] = []
  const known = new Map<string, number>()
  const placesOf = series.map(({ points }) => {
    const repeats = new Map<string, number>()
    return points.map(({ label }) => {
      repeats.set(label, (repeats.get(label) ?? 0) + 1)
      const key = `${repeats.get(label)} ${label}`
      if (!known.has(key)) known.set(key, labels.push(label) - 1)
      return known.get(key)!
    })
  })
  return { labels, placesOf }
}

const compact = new Intl.NumberFormat(undefined, { notation: 'compact', maximumSignificantDigits: 3 })

export const shortNumber = (value: number): string => compact.format(value)

export function withUnit(number: string, unit = ''): string {
  if (/^\p{Sc}$/u.test(unit)) return unit + number
  return /^\p{L}/u.test(unit) ? `${number} ${unit}` : number + unit
}
