/**
 * Records each step of a launch in a file of its own when `TARQUEN_LAUNCH_TRACE_PATH` names one. It is there for
 * launches that die before anything else can tell, so a line is in the file before the next step begins.
 */
import { appendFileSync } from 'node:fs'

export type WriteLaunchTrace = (event: string, details?: object) => void

export interface LaunchTraceNeeds {
  /** Empty for no trace. */
  path: string | undefined
  isPackaged: boolean
}

export interface LaunchTrace {
  writeLaunchTrace: WriteLaunchTrace
  /**
   * Loads a module between two lines. When loading it fails or hangs, the first line is the last one.
   * `load` has to be an `import()` written out, because the bundler must see what is meant.
   */
  tracedImport: <Module>(label: string, specifier: string, load: () => Promise<Module>) => Promise<Module>
}

export function createLaunchTrace({ path, isPackaged }: LaunchTraceNeeds): LaunchTrace {
  const writeLaunchTrace: WriteLaunchTrace = (event, details = {}) => {
    if (!path) return
    try {
      const { pid, argv } = process
      const line = { ts: new Date().toISOString(), event, pid, isPackaged, argv, details }
      appendFileSync(path, `${JSON.stringify(line)}\n`)
    } catch {
      // A trace that can't be written changes nothing about the launch.
    }
  }

  return {
    writeLaunchTrace,
    async tracedImport(label, specifier, load) {
      writeLaunchTrace('require-before', { label, specifier })
      const module = await load()
      writeLaunchTrace('require-after', { label, specifier })
      return module
    },
  }
}
