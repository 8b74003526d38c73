/** What each member's runs of the last seven days came to, as the windows tell it. */
import type { MemberWeek } from '../../../types'
import { isRecent, WEEK_MS } from '../../base/durations'
import { numberOf, textOf } from '../../base/json/fields'
import { groupBy } from '../../base/lists'
import { sum } from '../../base/statistics'
import { readJsonLinesFile } from '../../projects/ownFiles'
import { runsPath } from './measurementFiles'

/** Some thousand runs. The file holds those of years. */
const TAIL_BYTES = 2_000_000

export async function lastWeekOfRuns(root: string): Promise<Record<string, MemberWeek>> {
  const rows = await readJsonLinesFile(runsPath(root), { tailBytes: TAIL_BYTES })
  const counted = rows.filter(
    ({ member, useful, at }) =>
      textOf(member) && typeof useful === 'boolean' && isRecent(Date.parse(textOf(at)), WEEK_MS),
  )
  const weeks = [...groupBy(counted, ({ member }) => textOf(member))].map(([slug, runs]) => {
    const week: MemberWeek = {
      total: runs.length,
      useful: runs.filter(({ useful }) => useful).length,
      usd: sum(runs.map(({ dollars }) => numberOf(dollars) ?? 0)),
      isAllPriced: runs.every(({ engine, dollars }) => !engine || numberOf(dollars) !== null),
    }
    return [slug, week] as const
  })
  return Object.fromEntries(weeks)
}
