/**
 * What a page keeps for next time: shared by all windows, best effort. What can't be read counts as absent, and what
 * can't be written is dropped; nobody is told.
 */
export const windowStorage = {
  read(key: string): string | null {
    try {
      return localStorage.getItem(key)
    } catch {
      return null
    }
  },

  write(key: string, value: string): void {
    try {
      localStorage.setItem(key, value)
    } catch {}
  },

  remove(key: string): void {
    try {
      localStorage.removeItem(key)
    } catch {}
  },
}

/** Tells when another window has written the key, or emptied the storage. Answers what ends it. */
export function onWrittenElsewhere(key: string, listener: () => void): () => void {
  const hear = (event: StorageEvent) => (event.key === key || event.key === null) && listener()
  globalThis.addEventListener?.('storage', hear)
  return () => globalThis.removeEventListener?.('storage', hear)
}
