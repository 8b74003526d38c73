/**
 * A better score on cached answers may be luck. It counts only if fresh answers, which never touch the cache, repeat
 * it.
 */
import { comparable } from './candidates'
import { BudgetSpent, RateLimitCap } from './judgeCaller'
import { type Answers, noAnswers, type Pass, possiblePairs, scoreSetting } from './pass'
import type { AmbientProgressRow, Setting } from './progress'
import { combinedInput, isHeld, type JudgeInput, type LabeledRow } from './replay'
import { Deferred } from './run'

/** No `reason` means that the win was repeated. */
export type Confirmation = Pick<AmbientProgressRow, 'confirm' | 'reason'>

interface Question {
  wordingId: string
  row: LabeledRow
  input: JudgeInput
}

export async function confirmWin(
  pass: Pass,
  rows: readonly LabeledRow[],
  best: Setting,
): Promise<Confirmation> {
  const callsBefore = pass.caller.spent().judgeCalls
  try {
    const answers = await askAfresh(pass, rows, [pass.current, best])
    const before = scoreSetting(pass, rows, answers, pass.current)
    const after = scoreSetting(pass, rows, answers, best)
    const confirm = {
      calls: pass.caller.spent().judgeCalls - callsBefore,
      before: { tune: before.tune, check: before.check },
      after: { tune: after.tune, check: after.check },
    }
    return comparable(after, before)
      ? { confirm }
      : { confirm, reason: 'Win did not repeat on fresh answers' }
  } catch (error) {
    if (error instanceof Deferred || error instanceof RateLimitCap) throw error
    return {
      reason:
        error instanceof BudgetSpent ? 'Confirmation deferred: budget' : 'Confirmation unavailable: judge',
    }
  }
}

/** Fails at the first missing answer, as the rest would be paid for in vain. */
async function askAfresh(pass: Pass, rows: readonly LabeledRow[], settings: Setting[]): Promise<Answers> {
  const { caller, wake } = pass
  const wordingIds = [...new Set(settings.map(({ wordingId }) => wordingId))]
  const answers = noAnswers(wordingIds)

  async function askAll(kind: 'verdicts' | 'combined', questions: Question[]): Promise<void> {
    if (questions.length > (await caller.callsLeft())) throw new BudgetSpent()
    for (const { wordingId, row, input } of questions) {
      const answer = await caller.ask(input, wordingId)
      if (!answer) throw new Error('The judge gave no answer.')
      answers[wordingId]![kind].set(row, answer)
    }
  }

  const judged = new Set(rows.filter(row => !wake.test(row.line)))
  const singles = wordingIds.flatMap(wordingId => [...judged].map(row => ({ wordingId, row, input: row })))
  await askAll('verdicts', singles)

  const holds = (id: string, row: LabeledRow) =>
    settings.some(({ wordingId, bar }) => wordingId === id && isHeld(answers[id]!.verdicts.get(row), bar))
  const pairs = possiblePairs(pass)
    .filter(([, next]) => judged.has(next))
    .flatMap(([row, next]) =>
      wordingIds
        .filter(id => holds(id, row))
        .map(wordingId => ({ wordingId, row, input: combinedInput(row, next) })),
    )
  await askAll('combined', pairs)
  return answers
}
