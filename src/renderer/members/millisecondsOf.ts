/** Messages and loop files tell their times in milliseconds or as text. */
export function millisecondsOf(time: string | number | null | undefined): number | undefined {
  const value = typeof time === 'string' ? Date.parse(time) : time
  return value && Number.isFinite(value) ? value : undefined
}
