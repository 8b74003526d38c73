/** Random numbers that are the same every time. */

/** FNV-1a, mixed further so that texts which differ only at their end get distant numbers. */
export function hashOf(...parts: (string | number)[]): number {
  let hash = 2166136261
  for (const character of parts.join(':')) hash = Math.imul(hash ^ character.charCodeAt(0), 16777619)
  hash = Math.imul(hash ^ (hash >>> 15), 2246822507)
  return (hash ^ (hash >>> 13)) >>> 0
}

/** Each call returns the next unsigned 32-bit number. */
export function createDraws(seed: number): () => number {
  let state = seed
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return state
  }
}
