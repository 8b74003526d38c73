/** The id, or the first of `id#2`, `id#3` … that `others` don't have. */
export function uniqueId(id: string, others: readonly { id?: string }[]): string {
  const taken = new Set(others.map(other => other.id))
  for (let count = 2, free = id; ; count++) {
    if (!taken.has(free)) return free
    free = `${id}#${count}`
  }
}

/** Whether `uniqueId` may have made this id from that one. */
export const isMadeFrom = (made = '', id: string): boolean =>
  made === id || (made.startsWith(`${id}#`) && /^\d+$/.test(made.slice(id.length + 1)))
