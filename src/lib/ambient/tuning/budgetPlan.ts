/** Chooses the rows to score when today's remaining calls aren't enough for all. */
import type { LabeledRow } from './replay'

export interface Question {
  row: LabeledRow
  /** Puts the rows in a random order that is the same every day. */
  rank: string
  /** Each key costs one call. */
  uncachedKeys: readonly string[]
}

/** Reserves half of the calls for positive rows. The chosen rows keep their order. */
export function planBudget(questions: readonly Question[], callsLeft: number) {
  const ranked = questions.toSorted(
    (one, other) => Number(one.rank > other.rank) - Number(one.rank < other.rank),
  )
  const chosen = new Set<LabeledRow>()
  const paidFor = new Set<string>()

  function choose(isPositive: boolean, limit: number): void {
    for (const { row, uncachedKeys } of ranked) {
      const added = uncachedKeys.filter(key => !paidFor.has(key))
      if (row.to_me !== isPositive || paidFor.size + added.length > limit) continue
      chosen.add(row)
      for (const key of added) paidFor.add(key)
    }
  }

  choose(true, Math.floor(callsLeft / 2))
  choose(false, callsLeft)
  choose(true, callsLeft)
  return {
    rows: questions.map(({ row }) => row).filter(row => chosen.has(row)),
    planned: new Set(questions.flatMap(({ uncachedKeys }) => uncachedKeys)).size,
  }
}
