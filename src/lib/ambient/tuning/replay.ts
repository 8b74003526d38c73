/** Scores one setting of the judge on the lines that the person has marked, deciding as the live trigger would have. */
import { createHash } from 'node:crypto'
import { type Fields, firstText, listOf, textOf } from '../../base/json/fields'
import { median } from '../../base/statistics'
import { decideJudgeTier, JUDGE_HOLD_MS, type JudgeVerdict } from '../service/judge/tier'

export interface JudgeInput {
  line: string
  previous_lines: string[]
}

export interface LabeledRow extends JudgeInput {
  heard_at?: string
  to_me: boolean
}

export type Followers = ReadonlyMap<LabeledRow, LabeledRow>
export type Verdicts = ReadonlyMap<LabeledRow, JudgeVerdict>

export interface Replay {
  rows: readonly LabeledRow[]
  verdicts: Verdicts
  /** The verdict on each held row together with its follower. */
  combined: Verdicts
  followers: Followers
  bar: number
  wake: RegExp
}

export interface Totals {
  positives: number
  negatives: number
  caught: number
  falseAlarms: number
  score: number
  medianLatencyMs: number | null
}

export type Split = 'tune' | 'check'
export type SplitScores = Record<Split | 'all', Totals>

const FALSE_ALARM_COST = 3

/** A later mark replaces an earlier one, and may withdraw it. */
export const labeledRows = (lines: readonly Fields[]): LabeledRow[] =>
  [...new Map(lines.filter(({ id }) => id).map(label => [label.id, label])).values()].flatMap(label => {
    const [line, { to_me }] = [firstText(label, ['line', 'text']), label]
    if (typeof to_me !== 'boolean' || !line.trim()) return []
    return {
      line,
      previous_lines: listOf<string>(label.previous_lines),
      heard_at: textOf(label.heard_at),
      to_me,
    }
  })

export const countLabels = (rows: readonly LabeledRow[]) => ({
  positives: rows.filter(row => row.to_me).length,
  negatives: rows.filter(row => !row.to_me).length,
})

/** Depends only on the words, so that a line stays in its half for every setting and day. */
export const splitFor = ({ line }: JudgeInput): Split =>
  createHash('sha256').update(line).digest()[0]! & 1 ? 'check' : 'tune'

export function follows(row: LabeledRow, next: LabeledRow): boolean {
  const gapMs = Date.parse(next.heard_at ?? '') - Date.parse(row.heard_at ?? '')
  const isInTime = Number.isNaN(gapMs) || (gapMs >= 0 && gapMs <= JUDGE_HOLD_MS)
  return isInTime && next.previous_lines.at(-1) === row.line
}

/** In the order of the rows. */
export const followersOf = (rows: readonly LabeledRow[]): Followers =>
  new Map(rows.slice(1).flatMap((next, at) => (follows(rows[at]!, next) ? [[rows[at]!, next] as const] : [])))

export const combinedInput = (row: JudgeInput, next: JudgeInput): JudgeInput => ({
  line: `${row.line} ${next.line}`,
  previous_lines: row.previous_lines,
})

export const isHeld = (verdict: JudgeVerdict | undefined, bar: number): boolean =>
  decideJudgeTier(verdict, { bar }).tier === 'hold'

export const scoreSplits = (replay: Replay): SplitScores => ({
  all: scoreRows(replay),
  tune: scoreRows(replay, 'tune'),
  check: scoreRows(replay, 'check'),
})

export function scoreRows({ rows, verdicts, combined, followers, bar, wake }: Replay, split?: Split): Totals {
  const totals = { positives: 0, negatives: 0, caught: 0, falseAlarms: 0 }
  const latencies: number[] = []
  const isInScope = (row: LabeledRow) => !split || splitFor(row) === split

  for (let at = 0; at < rows.length; at++) {
    const [row, next] = [rows[at]!, rows[at + 1]]
    const [verdict, isWake] = [verdicts.get(row), wake.test(row.line)]
    const isPair =
      !isWake && isHeld(verdict, bar) && next && followers.get(row) === next && !wake.test(next.line)
    const judged = isPair ? [row, rows[++at]!] : [row]
    const deciding = isPair ? combined.get(row) : verdict
    // Decided as a combined verdict, so that holding the line doesn't count as acting.
    const acts = isWake || decideJudgeTier(deciding, { bar, combined: true }).tier !== 'none'

    const { positives, negatives } = countLabels(judged.filter(isInScope))
    totals.positives += positives
    totals.negatives += negatives
    if (acts) totals.caught += positives
    if (acts && negatives > 0 && !judged.some(({ to_me }) => to_me)) totals.falseAlarms++
    if (isInScope(row))
      for (const heard of isPair ? [verdict, deciding] : [verdict])
        latencies.push(heard?.latency_ms ?? Number.NaN)
  }
  const score = totals.caught - FALSE_ALARM_COST * totals.falseAlarms
  return { ...totals, score, medianLatencyMs: median(latencies) }
}
