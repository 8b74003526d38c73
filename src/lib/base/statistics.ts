export const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0)

/** Of the finite ones; null when there is none. */
export function median(values: readonly number[]): number | null {
  const sorted = values.filter(Number.isFinite).sort((one, other) => one - other)
  const middle = (sorted.length - 1) / 2
  return sorted.length > 0 ? (sorted[Math.floor(middle)]! + sorted[Math.ceil(middle)]!) / 2 : null
}
