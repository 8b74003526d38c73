/** Runs programs for the worker and its adapter, and blocks until they end. Never used in the main process. */
import { type SpawnSyncOptions, spawnSync } from 'node:child_process'

/** A builder may have planted hooks or a monitor in its checkout. */
const NO_HOOKS = ['-c', 'core.hooksPath=/dev/null', '-c', 'core.fsmonitor=false']

export interface Captured {
  status: number
  stdout: string
  stderr: string
}

export type CaptureOptions = Pick<SpawnSyncOptions, 'cwd' | 'env' | 'input' | 'timeout' | 'maxBuffer'>

/** A program that didn't start or was killed has the status 1. */
export function captured(command: string, args: readonly string[], options: CaptureOptions = {}): Captured {
  const inherited = Object.entries(process.env).filter(([name]) => !name.startsWith('GIT_'))
  const { status, stdout, stderr, error } = spawnSync(command, args, {
    timeout: 90_000,
    maxBuffer: 4 * 2 ** 20,
    env: { ...Object.fromEntries(inherited), NUVRO_SKIP_UPDATE_CHECK: '1', NODE_NO_WARNINGS: '1' },
    ...options,
    killSignal: 'SIGKILL',
    encoding: 'utf8',
  })
  return { status: status ?? 1, stdout: stdout ?? '', stderr: stderr || error?.message || '' }
}

export function requireSuccess({ status, stdout, stderr }: Captured, operation: string): string {
  if (status !== 0) throw new Error(`${operation} failed: ${stderr?.trim().slice(-1200) || `exit ${status}`}`)
  return stdout?.trim() ?? ''
}

export const runGit = (cwd: string, args: readonly string[], options?: CaptureOptions): Captured =>
  captured('git', [...NO_HOOKS, ...args], { ...options, cwd })

/** Git in one folder. `operation` describes the call, and begins the error that the person reads. */
export const gitIn =
  (cwd: string) =>
  (operation: string, ...args: string[]): string =>
    requireSuccess(runGit(cwd, args), operation)

/** Its output is empty for a clean checkout. */
export const FULL_STATUS = ['status', '--porcelain=v1', '--untracked-files=all']
