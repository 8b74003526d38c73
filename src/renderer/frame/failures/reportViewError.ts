import type { ViewName } from '../../../lib/windows/viewNames'

/** Leaves one line in the log: which view, and whether its code or its drawing failed. */
export function reportViewError(view: ViewName, cause: 'load' | 'render'): void {
  // The person has been told already; that the log hears of it is a bonus.
  window.tarquen?.reportViewError({ view, count: 1, cause }).catch(() => {})
}
