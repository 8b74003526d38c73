/** The processes that the system takes for the application: this one, and the browser that owns its windows. */
import { beforeReady } from './startEngine'

let browserPid: number | undefined

beforeReady(async engine => {
  browserPid = engine.pid
})

export const getAppMetrics = (): { pid: number }[] =>
  [process.pid, browserPid].flatMap(pid => (pid ? { pid } : []))
