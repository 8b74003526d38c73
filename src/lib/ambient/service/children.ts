/** The programs that a session starts beside its listener. They end with it. */
import type { ChildProcess } from 'node:child_process'
import { createProcessCapture, type ProcessCaptureOptions } from '../../base/process/runProcessCapture'

/**
 * The folder they run in. The application itself may have been started in a stranger's folder, and uv would build the
 * project and Python load modules there.
 */
export const OUTSIDE_PROJECTS = '/'

export type Children = ReturnType<typeof createChildren>

export function createChildren(env: NodeJS.ProcessEnv) {
  const running = new Set<ChildProcess>()
  const capture = captureIn(env)

  function track(child: ChildProcess): void {
    const forget = () => running.delete(child)
    running.add(child.on('exit', forget).on('error', forget))
  }

  return {
    track,

    /** Returns the program's output, and fails unless it ended well and in time. */
    async runCapture(command: string, args: string[], options: ProcessCaptureOptions = {}): Promise<string> {
      const { ok, status, stdout, stderr, error } = await capture(command, args, {
        timeoutMs: 45_000,
        forceKillAfterMs: 1,
        maxOutput: 1_000_000,
        onChild: track,
        ...options,
      })
      if (!ok) throw new Error(error || `${command} exited ${status}: ${stderr.trim().slice(0, 400)}`)
      return stdout
    },

    killAll(): void {
      for (const child of running) child.kill('SIGTERM')
      running.clear()
    },
  }
}

export const captureIn = (env: NodeJS.ProcessEnv) =>
  createProcessCapture({
    agentPathEnv: () => env,
    defaultSpawnCwdAsync: async cwd => cwd ?? OUTSIDE_PROJECTS,
  })
