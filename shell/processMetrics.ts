/** The application's processes, as the system sees them. */
import { outputOf } from './command'
import { beforeReady, engineInUse } from './startEngine'

export interface ProcessMetric {
  pid: number
  /** "Tab" for a process that runs pages. */
  type: 'Tab' | 'Browser' | 'GPU' | 'Utility'
  /**
   * In milliseconds, but exact only to the second. Together with the id it identifies a process, since ids are used
   * again.
   */
  creationTime: number
  /** `workingSetSize` is in KiB. */
  memory: { workingSetSize: number }
}

const TYPES: Record<string, ProcessMetric['type']> = { renderer: 'Tab', browser: 'Browser', GPU: 'GPU' }

let browserPid: number | undefined

beforeReady(async engine => {
  browserPid = engine.pid
})

/** Returns the processes that the system takes for the application: this one, and the browser that owns its windows. */
export const getProcessIds = (): number[] => (browserPid ? [process.pid, browserPid] : [process.pid])

/**
 * Returns metrics of the browser's processes. A process that ends meanwhile is left out. Fails if the system has no
 * `ps`.
 */
export async function getProcessMetrics(): Promise<ProcessMetric[]> {
  const engine = await engineInUse()
  if (!engine) return []
  const { processInfo } = await engine.browser.send('SystemInfo.getProcessInfo')
  const types = new Map(processInfo.map(({ id, type }) => [id, TYPES[type] ?? 'Utility']))
  const table = await outputOf({
    program: 'ps',
    args: ['-o', 'pid=', '-o', 'rss=', '-o', 'lstart=', '-p', [...types.keys()].join()],
    env: { LC_ALL: 'C' },
  })
  return [...table.matchAll(/^ *(\d+) +(\d+) +(.+)$/gm)].map(([, pid, kib, started]) => ({
    pid: Number(pid),
    type: types.get(Number(pid))!,
    creationTime: Date.parse(started!),
    memory: { workingSetSize: Number(kib) },
  }))
}
