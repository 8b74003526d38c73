/**
 * Finds what goes wrong in the application itself. Once a day: sweep the gates, rank the pains, give the worst to their
 * owners, write the report. Once an hour: follow the fixes.
 */
import { singleFlight } from '../../base/async/singleFlight'
import { messageOf } from '../../base/errors'
import { readJsonFileAsync } from '../../base/files/fileProbes'
import { recordOf, textOf } from '../../base/json/fields'
import { localDayKey } from '../../base/text/localDay'
import type { GateSweep } from '../gateSweep/gateSweep'
import type { PainHandoff } from '../handoff/painHandoff'
import type { LoopSummary } from '../handoff/summary'
import { painFiles } from '../painFiles'
import { judgeContext } from './analysis'
import { buildReport, type PainReport, writeReport } from './report'
import { sanitize } from './sanitize'
import { loadSources, type SourcePlaces } from './sources'

export interface PainFinderNeeds extends SourcePlaces {
  /** The owner of this machine. */
  personName: string
  handoff?: PainHandoff
  sweep?: GateSweep
  now?: () => number
}

interface ReadOptions {
  now?: number
  windowDays?: number
  teamRunsPath?: string
}

interface RunOptions extends ReadOptions {
  /** With false, nothing is written or handed over. */
  write?: boolean
  handoff?: boolean
}

export type PainFinder = ReturnType<typeof createPainFinder>

export function createPainFinder(needs: PainFinderNeeds) {
  const { dataFolder, personName, loadSleepWindows, handoff, sweep, now = Date.now } = needs

  async function readLogs({ windowDays, teamRunsPath = needs.teamRunsPath }: ReadOptions = {}) {
    const sources = await loadSources({ dataFolder, teamRunsPath, loadSleepWindows })
    return { sources, judge: judgeContext(sources, { personName, windowDays }) }
  }

  async function run(options: RunOptions = {}): Promise<PainReport> {
    const { sources, judge } = await readLogs(options)
    const report = await buildReport(sources, judge, options.now ?? now())
    const dryRun = options.write === false
    if (handoff && options.handoff !== false) {
      report.loop = await handoff
        .afterReport(report, { ...judge, dryRun })
        .catch(error => ({ error: sanitize(messageOf(error)) }))
    }
    if (!dryRun) await writeReport(dataFolder, report)
    return report
  }

  /** Null if today's report exists already. */
  const maybeRun = singleFlight(async (): Promise<PainReport | null> => {
    const stored = recordOf(await readJsonFileAsync(painFiles(dataFolder).report))
    if (stored.date === localDayKey(now())) return null
    // If this fails, the report uses earlier sweeps.
    await sweep?.maybeSweep().catch(() => {})
    return run()
  })

  async function verifyHandoff(id: string, options: ReadOptions = {}) {
    if (!handoff) return { ok: false, reasons: ['no handoff service'] }
    const { judge } = await readLogs(options)
    return handoff.verify(id, { ...judge, nowMs: options.now ?? now() })
  }

  /** A failing test is run again right after its fix has merged, so that its owner is free within the hour. */
  async function syncHandoffs(): Promise<LoopSummary | null> {
    if (!handoff) return null
    const summary = await handoff.sync()
    if (!sweep) return summary

    const due = await uncheckedGateFixes(handoff, sweep)
    const check = await sweep.checkGates([...due.values()])
    if (!check || 'skipped' in check) return summary

    const { sources, judge } = await readLogs()
    const closed = await handoff.closeChecked([...due.keys()], judge)
    if (!closed.run?.proven?.length) return closed
    const refilled = await handoff.refill(await buildReport(sources, judge, now()), judge)
    return { ...refilled, run: { ...closed.run, ...refilled.run } }
  }

  return { run, maybeRun, verifyHandoff, syncHandoffs }
}

/** By handoff id, the tests of landed fixes that haven't been checked since their landing. */
async function uncheckedGateFixes(handoff: PainHandoff, sweep: GateSweep): Promise<Map<string, string>> {
  const due = new Map<string, string>()
  for (const { id, status, painId, landedAt, baseline } of (await handoff.load()).handoffs) {
    const file = textOf(baseline.evidence.file)
    if (status !== 'landed' || !painId.startsWith('gate.') || !file) continue
    if ((await sweep.lastCheckMs(file)) < Date.parse(landedAt ?? '')) due.set(id, file)
  }
  return due
}
