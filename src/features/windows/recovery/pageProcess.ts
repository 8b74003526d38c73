/** The process of a window's page. The browser may run several pages in one process, and none of them may be harmed. */
import type { ProcessMetric, WebContents } from '../../../../shell'

export interface Processes {
  allPages(): WebContents[]
  metrics(): Promise<ProcessMetric[]>
  /** Returns whether there was such a process. */
  terminate(pid: number): boolean
}

/** Undefined if the process is gone, or if the system doesn't tell. */
export async function metricOf(pid: number, { metrics }: Processes): Promise<ProcessMetric | undefined> {
  const rows = await metrics().catch(() => [])
  return rows.find(row => row.pid === pid && row.type === 'Tab')
}

/** The page's process, if it runs only this page and can be distinguished from a later one with the same id. */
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
