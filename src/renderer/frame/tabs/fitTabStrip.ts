export interface TabFit<Tab> {
  visible: Tab[]
  /** Those before the visible ones, then those after them. */
  overflow: Tab[]
  startIndex: number
}

/** Scrolls from `start` just far enough to show the active tab; without `start`, that is in the middle. */
export function fitTabStrip<Tab extends { active: boolean }>(
  tabs: readonly Tab[],
  slots: number,
  start?: number,
): TabFit<Tab> {
  if (slots <= 0) return { visible: [], overflow: [], startIndex: 0 }
  const active = tabs.findIndex(tab => tab.active)
  const wanted = start ?? Math.max(0, active) - Math.floor((slots - 1) / 2)
  const possible = Math.max(0, Math.min(tabs.length - slots, wanted))
  const startIndex = active < 0 ? possible : Math.min(active, Math.max(possible, active - slots + 1))
  return {
    visible: tabs.slice(startIndex, startIndex + slots),
    overflow: [...tabs.slice(0, startIndex), ...tabs.slice(startIndex + slots)],
    startIndex,
  }
}
