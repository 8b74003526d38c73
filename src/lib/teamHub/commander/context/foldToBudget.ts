/** Fits a conversation into a number of tokens, four characters each: its older small talk becomes one summary. */
import { sum } from '../../../base/statistics'

export interface Folding<Row> {
  budget: number
  /** This many last messages always stay. */
  tail: number
  textOf(row: Row): string
  isWork(row: Row): boolean
  /** Dropped instead of folded, if still needed. */
  isSpared?(row: Row): boolean
  withSummary(kept: Row[], folded: Row[]): Row[]
}

export function foldToBudget<Row>(rows: readonly Row[], folding: Folding<Row>): readonly Row[] {
  const { budget, tail, textOf, isWork, isSpared, withSummary } = folding
  const tokensOf = (row: Row) => Math.max(1, Math.ceil(textOf(row).length / 4))
  if (sum(rows.map(tokensOf)) <= budget) return rows

  const folded = new Set(
    rows.slice(0, Math.max(0, rows.length - tail)).filter(row => !isWork(row) && !isSpared?.(row)),
  )
  const kept = rows.filter(row => !folded.has(row))
  const fitted = folded.size > 0 ? withSummary(kept, [...folded]) : kept
  let [excess, count] = [sum(fitted.map(tokensOf)) - budget, fitted.length]
  return fitted.filter((row, index) => {
    if (index === 0 || excess <= 0 || count <= tail || isWork(row)) return true
    excess -= tokensOf(row)
    count--
    return false
  })
}

export const OLDER_WORK_NOTE = 'Older work details remain available in the project history.'

/** A heading with its items, or nothing without any. */
export const listed = (heading: string, items: readonly string[]): string[] =>
  items.length > 0 ? [heading, ...items.map(item => `- ${item}`)] : []
