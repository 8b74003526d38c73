/** What the page script found in one tab of the tasks, and the checks for it. */
import { fitsWindow, type PageWidths, type Rect, type Viewport } from '../frame/boxes'
import { type Check, criticalCheck, minorCheck } from '../frame/check'

export type Mode = 'plan' | 'review'

interface Region {
  rect: Rect | null
  isVisible: boolean
}

export interface TaskScreen {
  text: string
  refs: string[]
  hasTabs: boolean
  surface: Rect | null
  workbench: Region
  reviewCard: Region
  hasReceiptAndThread: boolean
  /** Null if there is no counter. */
  healthErrors: number | null
  overflowing: string[]
  widths: PageWidths
  viewport: Viewport
}

/** Set if the script didn't reach the tab. */
export interface Stop {
  error: string
  text: string
}

const RAW_ID = /01[0-9A-HJKMNP-TV-Z]{24}/g

export function taskScreenChecks(mode: Mode, seen: TaskScreen, expectedRefs: string[]): Check[] {
  const { text, refs, surface, workbench, reviewCard, healthErrors, widths, overflowing } = seen
  const expectedVisible = expectedRefs.filter(ref => [text, ...refs].some(shown => shown.includes(ref)))
  const showsPlan =
    workbench.isVisible && /\bNext\b/.test(text) && text.includes('Proof') && seen.hasReceiptAndThread
  const showsCard = reviewCard.isVisible && text.includes('Accept') && text.includes('Revise')
  const rawIds = text.match(RAW_ID) ?? []
  return [
    criticalCheck('surface-rendered', surface, surface),
    criticalCheck('plan-do-review-tabs', seen.hasTabs),
    criticalCheck('semantic-refs-visible', expectedVisible.length >= 2, {
      expectedVisible,
      uniqueRefs: refs,
    }),
    criticalCheck('plan-detail-present', mode === 'review' || showsPlan, workbench.rect),
    criticalCheck('plan-lane-copy', mode === 'review' || /Gate 1: approve scope|Raw task/.test(text)),
    criticalCheck('review-cards-present', mode === 'plan' || showsCard, reviewCard.rect),
    criticalCheck('task-health-zero', (healthErrors ?? 0) === 0, {
      healthErrors: healthErrors ?? 0,
      present: healthErrors !== null,
    }),
    criticalCheck('raw-ulids-hidden', rawIds.length === 0, rawIds.slice(0, 8)),
    criticalCheck('no-horizontal-overflow', fitsWindow(widths), widths),
    minorCheck('copy-fits-controls', overflowing.length === 0, overflowing),
  ]
}
