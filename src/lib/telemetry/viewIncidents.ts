/** Finds windows and tabs in the telemetry log that hung or crashed, and views that failed to load or render. */
import { type ViewContext, viewName } from '../windows/viewContext'

export interface TelemetryRow {
  ts: number
  kind: string
  [field: string]: unknown
}

export interface ViewIncident {
  view: ViewContext['view']
  type: 'workspace hang' | 'workspace crash' | 'tab hang' | 'tab crash' | 'load error' | 'render error'
  /** The incident's first row. */
  row: TelemetryRow
  /** How often the same hang was reported. */
  alerts: number
  lastTs: number
  /** Set only if the end of the hang was logged. */
  recoveredAfterMs?: number
}

/** Alerts within this time belong to the same hang. */
const SAME_HANG_MS = 120_000

/** A docked pane's failures are logged under another name than its tab's. */
const PANE_OF_DOCK = new Map<unknown, string>([
  ['apps', 'side-apps'],
  ['chat', 'split-chat'],
  ['element', 'feed'],
])

/** "unknown" means the whole workspace, which every opening shows. */
export const viewWasShown = (row: TelemetryRow, view: string): boolean =>
  row.kind === 'desktop_view_shown' &&
  isRealUse(row) &&
  ['unknown', row.view, PANE_OF_DOCK.get(row.dock) ?? row.dock].includes(view)

/** In the order of their start. */
export function summarizeViewIncidents(rows: readonly TelemetryRow[]): ViewIncident[] {
  const incidents: ViewIncident[] = []
  const openHangs = new Map<unknown, ViewIncident>()

  for (const row of rows.filter(isRealUse)) {
    if (row.kind === 'boot_start') openHangs.clear()
    const type = incidentType(row)
    const hasRecovered = row.kind === 'renderer_responsive' || row.kind === 'native_view_responsive'
    if (!type && !hasRecovered) continue

    const page = pageOf(row)
    const hang = openHangs.get(page)
    if (hasRecovered) {
      if (hang) hang.recoveredAfterMs = Math.max(0, row.ts - hang.row.ts)
      openHangs.delete(page)
    }

    // Even a requested end ends the hang.
    if (type?.endsWith(' crash')) openHangs.delete(page)
    if (!type || row.requestedRecovery || row.reason === 'clean-exit') continue

    const view = row.kind === 'browser_tab_gone' ? 'browser' : viewName(row.view)
    const isHang = type.endsWith(' hang')
    if (isHang && hang?.view === view && row.ts - hang.lastTs <= SAME_HANG_MS) {
      hang.alerts++
      hang.lastTs = row.ts
      continue
    }
    const incident = { view, type, row, alerts: 1, lastTs: row.ts }
    incidents.push(incident)
    if (isHang) openHangs.set(page, incident)
  }
  return incidents
}

function incidentType({ kind, reason, cause }: TelemetryRow): ViewIncident['type'] | undefined {
  switch (kind) {
    case 'renderer_unresponsive':
      return 'workspace hang'
    case 'renderer_gone':
      return 'workspace crash'
    case 'native_view_hang':
      return 'tab hang'
    case 'native_view_crash':
      return 'tab crash'
    case 'browser_tab_gone':
      return reason === 'unresponsive' ? 'tab hang' : 'tab crash'
    case 'view_error':
      return cause === 'load' ? 'load error' : 'render error'
  }
}

/** Older builds didn't log the page: all their tabs count as one, and so do all windows. */
const pageOf = ({ incidentWindow, kind }: TelemetryRow) =>
  incidentWindow || (/^(browser_tab_gone$|native_view_)/.test(kind) ? 'tab' : 'window')

const isRealUse = (row: TelemetryRow) => !row.agentRun && !row.dev
