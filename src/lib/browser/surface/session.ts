/** The saved form of a surface's tabs, for the next start. */
import { listOf, recordOf } from '../../base/json/fields'
import { restorableTabUrl } from '../address'
import { MAX_TABS } from '../limits'
import { describeTab, type Tab } from './tab'

export interface BrowserSession {
  version: 1
  tabs: { url: string }[]
  activeIndex: number
}

export const serializeSession = (tabs: Tab[], active: Tab | undefined): BrowserSession =>
  sanitizeSessionSnapshot({ tabs: tabs.map(describeTab), activeIndex: active && tabs.indexOf(active) })

/** Keeps the tabs that can be opened again. If the active one can't, the nearest before it becomes active. */
export function sanitizeSessionSnapshot(value: unknown): BrowserSession {
  const { tabs, activeIndex } = recordOf(value)
  const kept = listOf(tabs)
    .flatMap((entry, index) => {
      const { url: address, pindrellProjectId } = recordOf(entry)
      const url = typeof address === 'string' && !pindrellProjectId && restorableTabUrl(address)
      return url ? [{ url, index }] : []
    })
    .slice(0, MAX_TABS)
  const wasActive = Number.isInteger(activeIndex) ? Number(activeIndex) : 0
  return {
    version: 1,
    tabs: kept.map(({ url }) => ({ url })),
    activeIndex: Math.max(
      0,
      kept.findLastIndex(({ index }) => index <= wasActive),
    ),
  }
}
