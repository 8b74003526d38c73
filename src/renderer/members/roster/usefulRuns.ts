/** How many of each teammate's runs of the last week were worth it, and what they cost. */
import { useEffect, useState } from 'react'
import { pluralize } from '../../../lib/base/text/pluralize'
import { dollars } from '../../../lib/memberRuns/spend/spendLine'
import type { MemberWeek } from '../../../types'
import { useWorkbench } from '../../frame'
import { startPolling } from '../../ui'

const POLL_MS = 60_000

type Weeks = Record<string, MemberWeek>

/** By the teammates' slugs. What can't be read now leaves them as they were. */
export function useWeeksOfRuns(projectPath: string | undefined): Weeks | undefined {
  const { bridge } = useWorkbench()
  const [read, setRead] = useState<{ projectPath: string; weeks: Weeks }>()
  useEffect(() => {
    if (!projectPath) return
    let isWatching = true
    async function look(path: string): Promise<void> {
      const weeks = await bridge.lastWeekOfRuns(path).catch(() => undefined)
      if (isWatching && weeks) setRead({ projectPath: path, weeks })
    }
    void look(projectPath)
    const stopPolling = startPolling(() => look(projectPath), POLL_MS)
    return () => {
      isWatching = false
      stopPolling()
    }
  }, [bridge, projectPath])
  return read?.projectPath === projectPath ? read?.weeks : undefined
}

export const usefulRunsLine = (week: MemberWeek | undefined): string =>
  week ? `${week.useful} of ${pluralize(week.total, 'run')} useful this week` : ''

/** The spend limit shows today's cost only, and the person may have been away. */
export function weekLine(week: MemberWeek | undefined): string {
  const cost = week?.usd && `, for ${week.isAllPriced ? 'about' : 'at least'} ${dollars(week.usd)}`
  return week ? `${usefulRunsLine(week)}${cost || ''}.` : ''
}
