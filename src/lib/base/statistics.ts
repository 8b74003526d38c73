export const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0)

/** Of the finite ones; null when there is none. */
export function median(values: readonly number[]): number | null {
  const sorted = values.filter(Number.isFinite).sort((one, other) => one - other)
  const middle = (sorted.length - 1) / 2
  return sorted.length > 0 ? (sorted[Math.floor(middle)]! + sorted[Math.ceil(middle)]!) / 2 : null
}

/** The finite value that this share of them doesn't exceed, 1 giving the largest; null when there is none. */
export function percentile(values: readonly number[], share: number): number | null {
  const sorted = Float64Array.from(values.filter(Number.isFinite)).sort()
  return sorted[Math.ceil(share * sorted.length) - 1] ?? null
}
