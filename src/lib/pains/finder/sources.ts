/** The logs in which pains are found. Never written here. */
import { access } from 'node:fs/promises'
import { join } from 'node:path'
import { readJsonLinesFile } from '../../base/files/jsonLinesFile'
import { type Fields, textOf } from '../../base/json/fields'
import type { SleepWindow } from '../../telemetry/stalls/sleepGap'
import { type CheckRow, checkRowsOf, type SweepRow, sweepRowsOf } from '../gateSweep/gateRows'
import { painFiles } from '../painFiles'

const MAX_READ_BYTES = 8 * 2 ** 20

export interface SleepLog {
  windows: SleepWindow[]
  /** The log has no entries before this time. */
  from: number
}

export type TeamRunRow = Fields & { atMs: number }

export interface Sources {
  /** The names of the logs that exist. */
  used: string[]
  sleepWindows: SleepLog | null
  telemetry: Fields[]
  progress: Fields[]
  teamRuns: TeamRunRow[]
  gates: SweepRow[]
  gateChecks: CheckRow[]
}

export interface SourcePlaces {
  dataFolder: string
  teamRunsPath?: string
  loadSleepWindows?: () => Promise<SleepLog | null>
}

export async function loadSources(places: SourcePlaces): Promise<Sources> {
  const { dataFolder, teamRunsPath, loadSleepWindows } = places
  const used: string[] = []

  async function read(file: string, name?: string): Promise<Fields[]> {
    try {
      await access(file)
      const rows = await readJsonLinesFile(file, { tailBytes: MAX_READ_BYTES })
      if (name) used.push(name)
      return rows
    } catch {
      // A missing log shows in the report, as its name isn't among the sources.
      return []
    }
  }

  const { sweeps, checks } = painFiles(dataFolder)
  const telemetry = await read(join(dataFolder, 'telemetry.jsonl'), 'telemetry.jsonl')
  const progress = await read(join(dataFolder, 'ambient/progress.jsonl'), 'ambient/progress.jsonl')
  const teamRuns = (teamRunsPath ? await read(teamRunsPath, 'team/runs.jsonl') : [])
    .map(row => ({ ...row, atMs: Date.parse(textOf(row.at)) }))
    .filter(({ atMs }) => Number.isFinite(atMs))
  const gates = sweepRowsOf(await read(sweeps, 'pain/gates.jsonl'))
  const gateChecks = checkRowsOf(await read(checks))
  const sleepWindows = (await loadSleepWindows?.().catch(() => null)) ?? null
  if (sleepWindows) used.push('pmset sleep log')
  return { used, sleepWindows, telemetry, progress, teamRuns, gates, gateChecks }
}
