/** A whole number between two bounds; the fallback, as it is, for what isn't a number. */
export function clampInteger(value: unknown, minimum: number, maximum: number, fallback: number): number {
  const number = Number(value)
  return Number.isFinite(number) ? Math.max(minimum, Math.min(maximum, Math.round(number))) : fallback
}
