import { textOf } from '../../base/json/fields'
import { count, groupBy } from '../../base/lists'
import { percentile, sum } from '../../base/statistics'
import { summarizeViewIncidents, type ViewIncident, viewWasShown } from '../../telemetry/viewIncidents'
import { viewName } from '../../windows/viewContext'
import { type Detector, FALLBACK_OWNER } from './detector'
import { counted, timesOf } from './evidence'

export const detectViewIncidents: Detector = ({ tel, rowsOf }) => {
  const openings = rowsOf('desktop_view_shown')
  return [...groupBy(summarizeViewIncidents(tel), ({ view }) => view)].map(([view, incidents]) => {
    const times = incidents.map(({ lastTs }) => lastTs)
    const exposure = timesOf(openings.filter(row => viewWasShown(row, view)))
    return {
      id: `view.incident.${view}`,
      title: `Restore the ${view === 'unknown' ? 'desktop workspace' : `${view} view`} after a freeze or crash`,
      owner: FALLBACK_OWNER,
      events: incidents.length,
      opportunities: null,
      impact: 1,
      basis: 'a window, tab or view stopped working',
      times,
      exposure,
      evidence: {
        view,
        incidents: incidents.length,
        types: counted(incidents, ({ type }) => type, 5),
        alerts: sum(incidents.map(({ alerts }) => alerts)),
        recoveredUnder10s: count(incidents, ({ recoveredAfterMs = Infinity }) => recoveredAfterMs < 10_000),
        lastAt: new Date(percentile(times, 1)!).toISOString(),
        layouts: counted(incidents, layoutOf, 5),
        versions: counted(incidents, versionOf, 5),
      },
      guard: {
        name: 'affected view opens',
        value: { opens: exposure.length },
        rule: 'post-fix usage must show the affected view still opens',
      },
      firstCheck:
        'Replay the reported view transition, reload the tab and workspace, and add a regression that fails before the fix. Run scripts/test-view-incident-loop to check that incidents are captured.',
      source: 'telemetry.jsonl desktop view incidents',
    }
  })
}

const layoutOf = ({ row, view }: ViewIncident) =>
  `${viewName(row.previousView)}/${viewName(row.previousDock)} to ${view}/${viewName(row.dock)}`

const versionOf = ({ row }: ViewIncident) =>
  /^\d{1,4}(\.\d{1,4}){2}$/.exec(textOf(row.appVersion))?.[0] ?? 'unknown'
