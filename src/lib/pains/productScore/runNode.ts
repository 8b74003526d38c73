import { createProcessCapture } from '../../base/process/runProcessCapture'

interface NodeRun {
  cwd: string
  env: NodeJS.ProcessEnv
  timeoutMs: number
  maxOutput: number
}

/**
 * Runs a project's check or test on our own runtime. Without a status, it didn't start, timed out or printed too much.
 */
export async function runNode(
  args: string[],
  run: NodeRun,
): Promise<{ status: number | null; output: string }> {
  const capture = createProcessCapture({
    agentPathEnv: () => run.env,
    defaultSpawnCwdAsync: async () => run.cwd,
  })
  const { status, stdout, stderr, error } = await capture(process.execPath, args, {
    ...run,
    forceKillAfterMs: 2000,
    isTied: true,
  })
  const hasOverflowed = Math.max(stdout.length, stderr.length) >= run.maxOutput
  return { status: error || hasOverflowed ? null : status, output: stdout + stderr }
}
