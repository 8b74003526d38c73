/** What the hub asks a project for once a minute while it is shown. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../bridge/page'
import { messageOf } from '../../../lib/base/errors'
import { unavailableStatus } from '../../../lib/companyShape/unavailableStatus'
import type { CompanyShapeStatus, GmSnapshot, ReviewInboxSource, TeamScoreboard } from '../../../types'
import { perWindow } from '../../frame/workbench/perWindow'
import { startPolling } from '../../ui/usePoll'

export const HUB_POLL_MS = 60_000

export interface ProjectSignals {
  reviewInbox?: ReviewInboxSource | null
  companyShape?: CompanyShapeStatus | null
  scoreboard?: TeamScoreboard | null
  today?: (GmSnapshot & { fetchedAt: number }) | null
}

/** By project id. */
export const signalsOf = perWindow(() => createStore<Record<string, ProjectSignals>>(() => ({})))

/** Answers how to end it. Later answers are dropped. */
export function pollTeamHubSignals(
  bridge: Bridge,
  projectPath: string,
  keep: (signals: ProjectSignals) => void,
  page?: Parameters<typeof startPolling>[3],
): () => void {
  let isStopped = false

  async function watch<Name extends keyof ProjectSignals>(
    name: Name,
    request: Promise<ProjectSignals[Name]>,
    fallback: (error: string) => ProjectSignals[Name] = () => null,
  ): Promise<void> {
    const answer = await request.catch(error => fallback(messageOf(error)))
    if (!isStopped) keep({ [name]: answer ?? null })
  }

  function ask(): void {
    void watch('reviewInbox', bridge.listReviewInboxItems(projectPath, 'needs-human'), unreadInbox)
    void watch('companyShape', bridge.getCompanyShapeStatus(projectPath), unavailableStatus)
    void watch('scoreboard', bridge.getTeamScoreboard(projectPath))
    void watch(
      'today',
      bridge.getGmSnapshot(projectPath).then(today => ({ ...today, fetchedAt: Date.now() })),
    )
  }

  ask()
  const stopPolling = startPolling(ask, HUB_POLL_MS, 0, page)
  return () => {
    isStopped = true
    stopPolling()
  }
}

const unreadInbox = (error: string) => ({
  schema: 'nuvro.review_inbox_items.v1',
  error,
  totalCount: 0,
  returnedCount: 0,
  statusCounts: {},
  items: [],
})
