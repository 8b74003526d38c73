/** What the page script found in the strip above the review, and the checks for it. */
import { fitsWindow, type PageWidths, type Rect, type Viewport } from '../frame/boxes'
import { type Check, criticalCheck, minorCheck } from '../frame/check'

interface Lane {
  id: string
  safe: string | null
  label: string
  title: string | null
  rect: Rect | null
}

export interface ReviewLanes {
  mode?: string
  lanes: Lane[]
  isStripVisible: boolean
  widths: PageWidths
  bodyExcerpt: string
  rects: { surface: Rect | null; lanesRoot: Rect | null; viewport: Viewport }
}

export const capabilityLanes = (lanes: Lane[]): Lane[] => lanes.filter(({ id }) => id !== 'all')

export function reviewLaneChecks(seen: ReviewLanes, expectedLaneIds: string[]): Check[] {
  const lanes = capabilityLanes(seen.lanes)
  const ids = lanes.map(({ id }) => id)
  const missingExpected = expectedLaneIds.filter(id => !ids.includes(id))
  const unmarked = lanes.filter(({ safe }) => safe !== 'true' && safe !== 'false').map(({ id }) => id)
  const unlabelled = lanes.filter(({ label }) => !label).map(({ id }) => id)
  return [
    criticalCheck('surface-review-mode', seen.mode === 'review', seen.rects.surface),
    criticalCheck('capability-container-rendered', seen.isStripVisible, seen.rects.lanesRoot),
    criticalCheck('capability-lanes-present', ids.length > 0, ids),
    criticalCheck('expected-lanes-rendered', missingExpected.length === 0, {
      expectedLaneIds,
      missingExpected,
    }),
    criticalCheck('safe-attrs-present', unmarked.length === 0, unmarked),
    criticalCheck('labels-present', unlabelled.length === 0, unlabelled),
    minorCheck('no-horizontal-overflow', fitsWindow(seen.widths), seen.widths),
  ]
}
