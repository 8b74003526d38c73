/** The day's ranking, and its files: the complete newest report, and a history with one short line per report. */

import { DAY_MS } from '../../base/durations'
import { appendJsonLines } from '../../base/files/jsonLinesFile'
import { writeJsonAtomic } from '../../base/files/strictJson'
import { groupBy, sortedBy } from '../../base/lists'
import { localDayKey } from '../../base/text/localDay'
import type { LoopSummary } from '../handoff/summary'
import { painFiles } from '../painFiles'
import { type JudgeContext, rank } from './analysis'
import { GATE_SOURCE, type Pain } from './pain'
import type { Sources } from './sources'

const MAX_PAINS = 12
const MAX_GATE_PAINS = 12

export interface Trend {
  vs: 'previous day'
  direction: 'unobserved' | 'quiet' | 'new' | 'up' | 'down' | 'flat'
  last24h: number
  prev24h: number
  previousScore: number
  scoreDelta: number
}

export interface RankedPain extends Pain {
  rank: number
  trend: Trend
}

type BriefPain = Pick<Pain, 'id' | 'title' | 'owner' | 'score' | 'firstCheck'>

export interface PainReport {
  schema: 'tarquen.pain.v1'
  /** The local day. */
  date: string
  generatedAt: string
  windowDays: number
  sources: string[]
  rowsScanned: number
  sleepLog: { windows: number; from: string } | null
  top: BriefPain | null
  /** What hurts right now. */
  topActive: BriefPain | null
  pains: RankedPain[]
  loop?: LoopSummary | { error: string }
}

export async function buildReport(sources: Sources, judge: JudgeContext, now: number): Promise<PainReport> {
  const today = await judge.analyzeAt(now)
  const yesterday = await judge.analyzeAt(now - DAY_MS)
  const isGate = ({ source }: Pain) => source.startsWith(GATE_SOURCE)
  const kept = [
    ...today.filter(pain => !isGate(pain)).slice(0, MAX_PAINS),
    ...ownersInTurn(today.filter(isGate)).slice(0, MAX_GATE_PAINS),
  ]
  const pains = rank(kept).map((pain, index) => {
    const previousScore = yesterday.find(({ id }) => id === pain.id)?.score ?? 0
    return { rank: index + 1, ...pain, trend: trendOf(pain, previousScore) }
  })
  const sleep = sources.sleepWindows
  return {
    schema: 'tarquen.pain.v1',
    date: localDayKey(now),
    generatedAt: new Date(now).toISOString(),
    windowDays: judge.windowDays,
    sources: sources.used,
    rowsScanned: sources.telemetry.length,
    sleepLog: sleep && { windows: sleep.windows.length, from: new Date(sleep.from).toISOString() },
    top: briefOf(pains[0]),
    topActive: briefOf(pains.find(({ active }) => active)),
    pains,
  }
}

export async function writeReport(dataFolder: string, report: PainReport): Promise<void> {
  const files = painFiles(dataFolder)
  await writeJsonAtomic(files.report, report)
  await appendJsonLines(files.history, [historyLineOf(report)])
}

/**
 * All failing tests have the same score, so a plain cut would keep the alphabetically first, and leave owners without
 * work.
 */
function ownersInTurn(pains: Pain[]): Pain[] {
  const turns = [...groupBy(pains, ({ owner }) => owner).values()].flatMap(own => [...own.entries()])
  return sortedBy(turns, ([turn]) => turn).map(([, pain]) => pain)
}

function trendOf(pain: Pain, previousScore: number): Trend {
  const { last24h, prev24h } = pain.frequency
  const scoreDelta = pain.score - previousScore
  return { vs: 'previous day', direction: directionOf(pain), last24h, prev24h, previousScore, scoreDelta }
}

function directionOf({ frequency: { last24h, prev24h }, unobserved }: Pain): Trend['direction'] {
  if (last24h === 0 && prev24h === 0) return unobserved ? 'unobserved' : 'quiet'
  if (prev24h === 0) return 'new'
  if (last24h > 1.25 * prev24h) return 'up'
  return last24h < 0.75 * prev24h ? 'down' : 'flat'
}

function briefOf(pain: Pain | undefined): BriefPain | null {
  if (!pain) return null
  const { id, title, owner, score, firstCheck } = pain
  return { id, title, owner, score, firstCheck }
}

function historyLineOf({ date, generatedAt, top, pains, loop }: PainReport) {
  const scores = pains.map(({ id, owner, score, frequency: { events, last24h } }) => ({
    id,
    owner,
    score,
    events,
    last24h,
  }))
  const line = { date, generatedAt, top, pains: scores }
  if (!loop || 'error' in loop) return line
  const { filed, open, proven, closedWithoutHuman, humanStepIns } = loop
  return { ...line, loop: { filed, open, proven, closedWithoutHuman, humanStepIns: humanStepIns.total } }
}
