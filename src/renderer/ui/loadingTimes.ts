export type Scene = 'studio' | 'relay'

const RELAY_AFTER_MS = 4000
const RELAY_LOADS_AFTER_MS = 2500

export const sceneAt = (elapsedMs: number): Scene => (elapsedMs >= RELAY_AFTER_MS ? 'relay' : 'studio')

/** The second picture comes into the page early enough to have loaded when its time has come. */
export const showsSoon = (elapsedMs: number): boolean => elapsedMs >= RELAY_LOADS_AFTER_MS

/** Such as 42s, or 2m 5s; empty in the first second. */
export function elapsedLabel(elapsedMs: number): string {
  const seconds = Math.floor(elapsedMs / 1000)
  if (seconds < 1) return ''
  return seconds < 60 ? `${seconds}s` : `${Math.floor(seconds / 60)}m ${seconds % 60}s`
}
