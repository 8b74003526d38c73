/** Decides from the day's rows and the labels what today's run must do, and writes the row about it. */
import { appendJsonLines } from '../../base/files/jsonLinesFile'
import { readJsonl } from '../learning/dayFiles'
import { buildWakeRegex, listenerWakeWords } from '../service/answering/wakeWords'
import type { AmbientNoiseScore } from './noiseScore'
import {
  type AmbientProgressRow,
  type Finding,
  failureText,
  hasEnough,
  isNoiseRow,
  isTuningRow,
  percent,
  progressPath,
} from './progress'
import { countLabels, labeledRows } from './replay'
import type { Run } from './run'

const MAX_FAILED_RUNS = 3

/** The added row, or why there is none. */
export type DayOutcome = AmbientProgressRow | { status: 'already-ran' | 'retry cap' | 'not enough evidence' }

export async function decideDay(run: Run): Promise<DayOutcome> {
  const { root, date, learning, judge } = run
  const at = new Date(run.now()).toISOString()
  const today = (await readJsonl<AmbientProgressRow>(progressPath(root))).filter(row => row.date === date)
  const failed = today.filter(({ status }) => status === 'budget cap' || status === 'judge unavailable')
  if (today.some(isTuningRow)) return { status: 'already-ran' }
  if (failed.length >= MAX_FAILED_RUNS) return { status: 'retry cap' }

  const rows = labeledRows(await learning.labels())
  const labels = countLabels(rows)
  const isShort = !hasEnough(labels)
  const alike = today.filter(
    row =>
      row.status === 'not enough evidence' &&
      row.labels?.positives === labels.positives &&
      row.labels.negatives === labels.negatives,
  )
  if (isShort && today.some(isNoiseRow)) return { status: 'already-ran' }
  // A failed scorer isn't started again after every session.
  if (isShort && alike.some(row => row.noiseError)) return { status: 'not enough evidence' }

  const { bar, wordingId, wakeWords } = await learning.state()
  run.giveWay()
  const scored: Pick<AmbientProgressRow, 'noise' | 'noiseError'> | undefined = await run
    .noiseScore?.({ wakeWords: listenerWakeWords(wakeWords), signal: run.signal })
    .then(
      noise => ({ noise }),
      error => ({ noiseError: failureText(error) }),
    )
  run.giveWay()

  async function append(finding: Finding): Promise<AmbientProgressRow> {
    const row = { date, at, labels, bar, wordingId, ...NOTHING_JUDGED, ...scored, ...finding }
    await appendJsonLines(progressPath(root), [row])
    return row
  }

  if (isShort) {
    if (scored?.noise && scored.noise.kept > 0)
      return append({ status: 'scored', scoreKind: 'noise', reason: noiseReason(scored.noise) })
    if (alike.length > 0) return { status: 'not enough evidence' }
    return append({ status: 'not enough evidence', reason: 'Need 20 positive and 20 negative labels' })
  }
  if (!judge || judge.enabled === false) return append({ status: 'judge unavailable' })

  const { tune } = await import('./tuningPass')
  const finding = await tune(run, judge, { rows, wake: buildWakeRegex(wakeWords), saved: { bar, wordingId } })
  if (finding.status === 'scored') run.giveWay()
  if (finding.kept) await learning.applyDaily(finding.kept)
  return append(finding)
}

const NOTHING_JUDGED = {
  caught: null,
  falseAlarms: null,
  medianLatencyMs: null,
  judgeCalls: 0,
  cachedRows: 0,
  costEstimateUsd: 0,
  kept: null,
}

function noiseReason({ noiseShare, realSpeechKept }: AmbientNoiseScore): string {
  const real = realSpeechKept === null ? 'n/a' : percent(realSpeechKept)
  return `Noise ${percent(noiseShare ?? 0)} of kept lines, real speech kept ${real}; judge tuning still needs 20 positive and 20 negative labels`
}
