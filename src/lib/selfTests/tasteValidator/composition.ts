import type { Rect, Viewport } from '../frame/boxes'

type Disclosure = 'open' | 'closed' | 'absent'

/** What the page script found on its way from a chat through the project brain and the team to the tasks. */
export interface Composition {
  isChatShown: boolean
  hasNavigation: boolean
  viewport: Viewport
  brain: {
    text: string
    rect: Rect | null
    hasDial: boolean
    formula: Disclosure
    manualContext: Disclosure
  }
  team: { text: string; hasTable: boolean; teamZ: number; voiceZ: number }
  /** All measured at once, while the team is shown. */
  rects: Record<'sidebarRect' | 'railRect' | 'teamRect' | 'voiceRect', Rect | null>
  tasks: { text: string; clicked: boolean; mode: string | null; laneIds: string[]; showsControls: boolean }
  clusterRect: Omit<Rect, 'height'> | null
  overflowingButtons: string[]
}

export interface BlankPage {
  blankText: string
}
