/** Replays the labelled lines under the current setting and similar ones, and finds whether one of these is better. */
import { planBudget } from './budgetPlan'
import { checkCanaries } from './canaries'
import { bestCandidate } from './candidates'
import { confirmWin } from './confirmation'
import { answerHeldPairs } from './heldPairs'
import { openJudgeCache } from './judgeCache'
import { BudgetSpent, createJudgeCaller, MAX_CALLS } from './judgeCaller'
import { type Answers, noAnswers, type Pass, scoreSetting } from './pass'
import { type Finding, failureText, hasEnough, type Setting } from './progress'
import { countLabels, followersOf, type LabeledRow } from './replay'
import { Deferred, type Run, type TuningJudge } from './run'

const MAX_WORDINGS = 3

export interface Evidence {
  rows: readonly LabeledRow[]
  wake: RegExp
  saved: Setting
}

/** Saves no setting: the finding names the winner in `kept`. */
export async function tune(run: Run, judge: TuningJudge, { rows, wake, saved }: Evidence): Promise<Finding> {
  const wordingIds = trialWordings(judge, Object.keys(run.wordings), saved.wordingId)
  const caller = createJudgeCaller(run, judge)
  const cache = await openJudgeCache(run, judge.backend)
  let cachedRows = 0
  let cacheResetReason: string | undefined
  let scored: Set<LabeledRow> | undefined

  const pass: Pass = {
    ...{ run, caller, cache, rows, wake, wordingIds },
    followers: followersOf(rows),
    current: { bar: saved.bar, wordingId: wordingIds[0]! },
    skipped: new Set(),
    async answer(input, wordingId) {
      run.giveWay()
      const key = cache.keyOf(input, wordingId)
      const cached = cache.get(key)
      const answer = cached ?? (await caller.ask(input, wordingId))
      if (cached) cachedRows++
      else if (answer) await cache.put(key, answer)
      return answer
    },
  }

  async function find(): Promise<Finding> {
    cacheResetReason = await checkCanaries(pass)
    const plan = await chooseRows(pass)
    scored = new Set(plan.rows)
    if (scored.size === 0)
      return { status: 'budget cap', reason: `${plan.planned} uncached calls would exceed ${MAX_CALLS}` }
    const answers = await answerRows(pass, plan.rows)
    await answerHeldPairs(pass, scored, answers)
    if (scored.size === 0) return { status: 'judge unavailable', reason: 'No rows could be judged' }
    return compareSettings(pass, [...scored], answers)
  }

  const finding = await find().catch(failedRun)
  const omitted = rows.length - (scored?.size ?? 0)
  return {
    ...finding,
    ...caller.spent(),
    cachedRows,
    skippedRows: pass.skipped.size,
    ...(cacheResetReason && { cacheReset: true, cacheResetReason }),
    ...(scored && { sampled: omitted > 0, sample: { ...countLabels([...scored]), omitted } }),
  }
}

function trialWordings(
  { backend, supportsWording }: TuningJudge,
  known: string[],
  savedId: string,
): string[] {
  // Our own backend refuses an id that it doesn't know.
  const first = backend === 'nuvro' && !known.includes(savedId) ? 'current' : savedId
  return supportsWording === false ? [first] : [...new Set([first, ...known])].slice(0, MAX_WORDINGS)
}

async function chooseRows({ rows, skipped, wake, cache, caller, current, wordingIds }: Pass) {
  const questions = rows
    .filter(row => !skipped.has(row))
    .map(row => ({
      row,
      rank: cache.keyOf(row, current.wordingId),
      uncachedKeys: wake.test(row.line) ? [] : cache.uncachedKeys(row, wordingIds),
    }))
  return planBudget(questions, await caller.callsLeft())
}

async function answerRows(pass: Pass, rows: readonly LabeledRow[]): Promise<Answers> {
  const { wordingIds, skipped, wake } = pass
  const answers = noAnswers(wordingIds)
  for (const wordingId of wordingIds)
    for (const row of rows) {
      if (skipped.has(row) || wake.test(row.line)) continue
      const answer = await pass.answer(row, wordingId)
      if (answer) answers[wordingId]!.verdicts.set(row, answer)
      else skipped.add(row)
    }
  return answers
}

async function compareSettings(pass: Pass, rows: readonly LabeledRow[], answers: Answers): Promise<Finding> {
  const scoresOf = (setting: Setting) => scoreSetting(pass, rows, answers, setting)
  const before = scoresOf(pass.current)
  const scored = (reason: string, after = before): Finding => {
    const { caught, falseAlarms, medianLatencyMs } = after.all
    return { status: 'scored', reason, before, after, caught, falseAlarms, medianLatencyMs }
  }

  if (!hasEnough(before.check)) return scored('Too few scored rows to keep a change')
  const best = bestCandidate({ setting: pass.current, scores: before }, pass.wordingIds, scoresOf)
  if (!best) return scored('No candidate cleared tune and check margin')
  const { confirm, reason } = await confirmWin(pass, rows, best.setting)
  if (reason) return { ...scored(reason), confirm }
  const { tune, check } = best.scores
  const gains = `${before.tune.score}→${tune.score}, ${before.check.score}→${check.score}`
  return {
    ...scored(`Score improved on tune and check (${gains})`, best.scores),
    confirm,
    kept: best.setting,
  }
}

function failedRun(error: unknown): Finding {
  if (error instanceof Deferred) throw error
  return {
    status: error instanceof BudgetSpent ? 'budget cap' : 'judge unavailable',
    reason: failureText(error),
  }
}
