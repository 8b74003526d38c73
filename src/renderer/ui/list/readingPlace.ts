/** Whether the view follows what is added at the end. It does only as long as the person is there. */

export interface Scrolled {
  top: number
  /** Of the seen part, and of everything. */
  height: number
  fullHeight: number
}

/** This close, the person wants to be at the end. */
const NEAR_END = 32

export function followsEnd(before: Scrolled & { follows: boolean }, now: Scrolled): boolean {
  const distance = now.fullHeight - now.height - now.top
  // One pixel for screens on which lengths aren't whole.
  if (distance <= 1) return true
  if (now.top < before.top) return false
  return now.top > before.top ? before.follows || distance <= NEAR_END : before.follows
}
