/**
 * A doubtful line is judged again together with the next. Such a pair needs its own answer, and is replayed whole or
 * not at all.
 */
import { barCandidates } from './candidates'
import { type Answers, type Pass, possiblePairs } from './pass'
import { combinedInput, isHeld, type LabeledRow } from './replay'

interface HeldPair {
  row: LabeledRow
  next: LabeledRow
  /** The wordings under which the row is held. */
  holding: string[]
}

/** Adds the pairs' answers, and removes from `selected` every row that can't be replayed. */
export async function answerHeldPairs(
  pass: Pass,
  selected: Set<LabeledRow>,
  answers: Answers,
): Promise<void> {
  const { followers, skipped } = pass
  const dropOrphans = () => {
    for (const row of skipped) selected.delete(row)
    for (const [row, next] of followers) if (!selected.has(row)) selected.delete(next)
  }

  for (const row of skipped) selected.delete(row)
  const lastFirst = planPairs(pass, selected, answers, await pass.caller.callsLeft())
  dropOrphans()

  for (const { row, next, holding } of lastFirst.toReversed()) {
    if (!selected.has(row) || !selected.has(next)) continue
    for (const wordingId of holding) {
      const answer = await pass.answer(combinedInput(row, next), wordingId)
      if (!answer) {
        skipped.add(row).add(next)
        break
      }
      answers[wordingId]!.combined.set(row, answer)
    }
  }

  dropOrphans()
  for (const { row, next } of lastFirst) if (!selected.has(next)) selected.delete(row)
}

/** Goes from last to first, so that dropping a follower also drops the held row before it. */
function planPairs(pass: Pass, selected: Set<LabeledRow>, answers: Answers, callsLeft: number): HeldPair[] {
  const { cache, current, wordingIds } = pass
  // Lines held at a lower bar are also held at this one.
  const widestBar = Math.max(current.bar, ...barCandidates(current.bar))
  const paidFor = new Set<string>()
  const pairs: HeldPair[] = []

  for (const [row, next] of possiblePairs(pass).reverse()) {
    const holding = wordingIds.filter(id => isHeld(answers[id]!.verdicts.get(row), widestBar))
    if (holding.length === 0 || !selected.has(row)) continue
    const added = cache.uncachedKeys(combinedInput(row, next), holding).filter(key => !paidFor.has(key))
    if (selected.has(next) && paidFor.size + added.length <= callsLeft) {
      for (const key of added) paidFor.add(key)
      pairs.push({ row, next, holding })
    } else {
      selected.delete(row)
      selected.delete(next)
    }
  }
  return pairs
}
