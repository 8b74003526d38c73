export type InFlightGuard = ReturnType<typeof createInFlightGuard>

/**
 * Refuses a second tick of a member within this application; across processes the lease does. Keys come from
 * `memberOperateKey`.
 */
export function createInFlightGuard() {
  const keys = new Set<string>()
  return {
    /** Looks and reserves in one step, so that two quick starts can't both pass. */
    tryReserve(key: string): boolean {
      if (!key || keys.has(key)) return false
      keys.add(key)
      return true
    },
    release: (key: string): void => void keys.delete(key),
    has: (key: string): boolean => keys.has(key),
    size: (): number => keys.size,
  }
}
