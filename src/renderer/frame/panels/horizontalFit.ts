/** How a window's width is shared out: the chat keeps its minimum, and a rail gives way before any panel does. */

const CHAT_MIN = 420
const SIDE = { min: 200, max: 394, share: 0.45 }
const ROSTER = { min: 220, max: 280, share: 0.22 }
const DEFAULT_RAIL = 260

export interface Fit {
  railCollapsed: boolean
  railWidth: number
  panelWidth: number
  chatWidth: number
}

export function fitWidths(wanted: {
  window: number
  rail: number
  panel: number
  panelMin: number
  railMayCollapse?: boolean
}): Fit {
  const { railMayCollapse = true } = wanted
  const [whole, rail, panel] = [pixels(wanted.window), pixels(wanted.rail), pixels(wanted.panel)]
  const railCollapsed = railMayCollapse && rail > 0 && !fitsBesideChat(whole, panel, rail)
  const railWidth = railCollapsed ? 0 : rail
  const room = Math.max(pixels(wanted.panelMin), whole - railWidth - CHAT_MIN)
  const panelWidth = Math.round(Math.min(panel, room))
  return { railCollapsed, railWidth, panelWidth, chatWidth: Math.round(whole - railWidth - panelWidth) }
}

export const fitsBesideChat = (windowWidth: number, needed: number, reserved = 0): boolean =>
  pixels(windowWidth) - pixels(reserved) - CHAT_MIN >= pixels(needed)

export const railWidthOf = (id: string, registered: number | undefined, windowWidth: number): number =>
  id === 'roster'
    ? Math.min(ROSTER.max, Math.max(ROSTER.min, Math.round(windowWidth * ROSTER.share)))
    : registered || DEFAULT_RAIL

export function clampSideWidth(requested: number, windowWidth = pageWidth()): number {
  const cap = Math.min(SIDE.max, Math.floor(SIDE.share * windowWidth))
  return Math.max(SIDE.min, Math.min(cap, requested))
}

export const pageWidth = (): number => globalThis.innerWidth ?? 1280

const pixels = (value: number): number => (Number.isFinite(value) && value > 0 ? value : 0)
