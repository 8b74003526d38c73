/** The rails and panels that are on the page, and the widths that follow for each. */
import { useLayoutEffect, useSyncExternalStore } from 'react'
import { sum } from '../../../lib/base/statistics'
import { fitWidths, pageWidth, railWidthOf } from './horizontalFit'

const rails = new Map<string, { open: boolean; width: number }>()
const panels = new Map<string, { preferred: number; min: number }>()
const wholeWidthViews = new Map<string, true>()
const listeners = new Set<() => void>()

export function useFitRail(id: string, open: boolean, width = 0): void {
  useLayoutEffect(() => register(rails, id, { open, width }), [id, open, width])
}

/** For a view that fills the window: meanwhile the rails come only when they are called. */
export function useWholeWidth(id: string, active: boolean): void {
  useLayoutEffect(() => (active ? register(wholeWidthViews, id, true) : undefined), [id, active])
}

/** Whether the rail has to go to leave the chat its minimum. */
export const useRailCollapsed = (id: string): boolean =>
  useSyncExternalStore(subscribe, () => isRailCollapsed(id))

export function isRailCollapsed(id: string): boolean {
  if (wholeWidthViews.size > 0) return true
  const panelMin = sum([...panels.values()].map(({ min }) => min))
  const panel = otherPanelsPreferredWidth('')
  return fitWidths({ window: pageWidth(), rail: railWidth(id), panel, panelMin }).railCollapsed
}

export function useFittedPanelWidth(id: string, preferred: number, min: number, active = true): number {
  useLayoutEffect(
    () => (active ? register(panels, id, { preferred, min }) : undefined),
    [id, preferred, min, active],
  )
  return useSyncExternalStore(subscribe, () => {
    const openRails = [...rails].map(([rail, { open }]) => (open ? railWidth(rail) : 0))
    const rail = sum(openRails) + otherPanelsPreferredWidth(id)
    return fitWidths({ window: pageWidth(), rail, panel: preferred, panelMin: min, railMayCollapse: false })
      .panelWidth
  })
}

/** For a panel whose style sheet sizes it: a share of the window, up to a maximum. */
export function useReservedPanelWidth(id: string, max: number, share: number, active: boolean): void {
  const width = useSyncExternalStore(subscribe, () =>
    active ? Math.round(Math.min(max, pageWidth() * share)) : 0,
  )
  useFittedPanelWidth(id, width, width, active)
}

export const otherPanelsPreferredWidth = (id: string): number =>
  sum([...panels].map(([other, { preferred }]) => (other === id ? 0 : preferred)))

function register<Entry>(entries: Map<string, Entry>, id: string, entry: Entry): () => void {
  entries.set(id, entry)
  notify()
  return () => {
    if (entries.delete(id)) notify()
  }
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  window.addEventListener('resize', notify)
  return () => {
    listeners.delete(listener)
    if (listeners.size === 0) window.removeEventListener('resize', notify)
  }
}

function notify(): void {
  for (const listener of [...listeners]) listener()
}

const railWidth = (id: string) => railWidthOf(id, rails.get(id)?.width, pageWidth())
