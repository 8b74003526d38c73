/** The rows of `progress.jsonl`, one for each daily run that decided something, and the card's line about them. */
import { join } from 'node:path'
import { WEEK_MS } from '../../base/durations'
import { messageOf } from '../../base/errors'
import { numberOf } from '../../base/json/fields'
import type { AmbientNoiseScore } from './noiseScore'
import type { Split, SplitScores, Totals } from './replay'

/** The labels of each kind needed before anything is tuned. */
export const MIN_EACH = 20

export interface LabelCounts {
  positives: number
  negatives: number
}

export interface Setting {
  bar: number
  wordingId: string
}

/** As a `Setting`, it is the one that the run began with. */
export interface AmbientProgressRow extends Setting {
  date: string
  at: string
  labels: LabelCounts
  caught: number | null
  falseAlarms: number | null
  medianLatencyMs: number | null
  judgeCalls: number
  cachedRows: number
  costEstimateUsd: number
  /** The change that was stored. */
  kept: Setting | null
  noise?: AmbientNoiseScore
  noiseError?: string
  status: 'scored' | 'not enough evidence' | 'budget cap' | 'judge unavailable'
  scoreKind?: 'noise'
  reason?: string
  skippedRows?: number
  cacheReset?: true
  cacheResetReason?: string
  sampled?: boolean
  sample?: LabelCounts & { omitted: number }
  before?: SplitScores
  after?: SplitScores
  confirm?: { calls: number } & Record<'before' | 'after', Record<Split, Totals>>
}

/** The fields that a run adds to the common ones. */
export type Finding = Partial<AmbientProgressRow> & Pick<AmbientProgressRow, 'status'>

export const progressPath = (root: string): string => join(root, 'progress.jsonl')

export const isNoiseRow = (row: AmbientProgressRow): boolean =>
  row.status === 'scored' && row.scoreKind === 'noise'

export const isTuningRow = (row: AmbientProgressRow): boolean => row.status === 'scored' && !isNoiseRow(row)

export const hasEnough = ({ positives, negatives }: LabelCounts): boolean =>
  Math.min(positives, negatives) >= MIN_EACH

export const failureText = (error: unknown): string => messageOf(error).slice(0, 120)

export const percent = (share: number): string => `${Math.round(share * 100)}%`

export const formatProgressLine = (rows: readonly AmbientProgressRow[]): string =>
  improvementLine(rows.filter(isTuningRow)) ??
  [noiseLine(rows.filter(isNoiseRow)), feedbackLine(rows.at(-1))].filter(Boolean).join('. ')

function improvementLine(tuningRows: AmbientProgressRow[]): string | undefined {
  const newest = Date.parse(tuningRows.at(-1)?.date ?? '')
  for (const { kept, date, ...scores } of tuningRows.toReversed()) {
    const [before, after] = [scores.before?.all, scores.after?.all]
    if (!kept || !before?.positives || !after?.positives || !(newest - Date.parse(date) <= WEEK_MS)) continue
    const [now, was] = [after, before].map(({ caught, positives }) => percent(caught / positives))
    return `Getting better: caught ${now} (was ${was}), wrong ${after.falseAlarms} (was ${before.falseAlarms})`
  }
  return undefined
}

function noiseLine(noiseRows: AmbientProgressRow[]): string {
  const scores = noiseRows.flatMap(({ noise }) => {
    const share = numberOf(noise?.noiseShare)
    return share === null ? [] : { share, real: numberOf(noise?.realSpeechKept) }
  })
  const [first, last] = [scores[0], scores.at(-1)]
  if (!first || !last) return ''
  const was = first.share === last.share ? '' : ` (was ${percent(first.share)})`
  const real = last.real === null ? '' : `, real speech kept ${percent(last.real)}`
  return `Listener noise ${percent(last.share)}${was}${real}`
}

function feedbackLine(row: AmbientProgressRow | undefined): string {
  if (!row || !(row.status === 'not enough evidence' || isNoiseRow(row))) return ''
  const parts = Object.entries({ Used: row.labels?.positives, Wrong: row.labels?.negatives })
    .filter(([, count = 0]) => count < MIN_EACH)
    .map(([tap, count = 0]) => `${MIN_EACH - count} more ${tap}`)
    .join(' and ')
  return parts && `Ambient needs ${parts} from real use before it can start improving`
}
