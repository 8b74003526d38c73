/** If the judge has changed, the cached answers are worthless. So a few are asked for again, others each day. */

import { DAY_MS } from '../../base/durations'
import type { Pass } from './pass'
import type { JudgeAnswer } from './run'

const CANARIES = 8
const CANARY_SHIFT = 0.1

/** Returns why the cache was cleared, if it was. */
export async function checkCanaries(pass: Pass): Promise<string | undefined> {
  const { run, cache, caller, rows, wake, skipped, current } = pass
  const byKey = new Map(
    rows.filter(row => !wake.test(row.line)).map(row => [cache.keyOf(row, current.wordingId), row]),
  )
  const keys = [...byKey.keys()].filter(cache.get).sort()
  const offset = Math.floor(Date.parse(run.date) / DAY_MS) % keys.length
  const fresh = new Map<string, JudgeAnswer>()
  let [shifted, hasModelChanged] = [0, false]

  for (const key of [...keys.slice(offset), ...keys.slice(0, offset)].slice(0, CANARIES)) {
    const [row, old] = [byKey.get(key)!, cache.get(key)!]
    const answer = await caller.ask(row, current.wordingId)
    if (!answer) {
      skipped.add(row)
      continue
    }
    fresh.set(key, answer)
    if (old.model && answer.model && old.model !== answer.model) hasModelChanged = true
    if (Math.abs(answer.to_me - old.to_me) > CANARY_SHIFT) shifted++
  }

  const isReset = hasModelChanged || shifted >= 2
  if (isReset) await cache.clear()
  for (const [key, answer] of fresh) await cache.put(key, answer)
  if (hasModelChanged) return `Judge model changed (${shifted} canary scores shifted)`
  return isReset ? `Judge score shifted on ${shifted} canary rows` : undefined
}
