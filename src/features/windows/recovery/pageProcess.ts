/** The process in which a window's page runs. The browser may put several pages into one, and none of them may be harmed. */
import type { ProcessMetric, WebContents } from '../../../../shell'

export interface Processes {
  allPages(): WebContents[]
  metrics(): Promise<ProcessMetric[]>
  /** Whether there was such a process to end. */
  terminate(pid: number): boolean
}

/** Nothing for a process that has gone, or when the system doesn't tell. */
export async function metricOf(pid: number, { metrics }: Processes): Promise<ProcessMetric | undefined> {
  const rows = await metrics().catch(() => [])
  return rows.find(row => row.pid === pid && row.type === 'Tab')
}

/** The page's process, when it serves this page alone and can be told from a later one with the same id. */
export async function ownedProcess(page: WebContents, processes: Processes) {
  const metric = await metricOf(page.getOSProcessId(), processes)
  const isOwned = metric?.pid === page.getOSProcessId() && hasExclusiveRenderer(page, processes.allPages())
  return isOwned && metric.creationTime > 0 ? metric : undefined
}

function hasExclusiveRenderer(page: WebContents, all: WebContents[]): boolean {
  const pid = page.getOSProcessId()
  const sharesIt = (other: WebContents) =>
    other !== page && !other.isDestroyed() && other.getFrameProcessIds().includes(pid)
  return pid > 0 && all.includes(page) && !all.some(sharesIt)
}
