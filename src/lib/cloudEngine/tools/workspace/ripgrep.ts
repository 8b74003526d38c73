import { execFile } from 'node:child_process'
import { createRequire } from 'node:module'
import { sep } from 'node:path'
import type { Machine } from '../../../base/machine'
import type { AgentPathEnv } from '../../../base/process/agentPathEnv'
import { createRipgrepLookup } from '../../../base/process/ripgrepBin'

const TIMEOUT_MS = 10_000
const MOST_OUTPUT = 8 * 1024 * 1024
const NOTHING_FOUND = 1

/** Null when ripgrep is missing, slow, too talkative or fails. Every caller has a way without it. */
export type RunRipgrep = (args: string[], cwd: string) => Promise<string | null>

export interface RipgrepRunnerNeeds {
  env: NodeJS.ProcessEnv
  machine: Pick<Machine, 'platform' | 'arch'>
  agentPathEnv: AgentPathEnv
}

export function createRipgrep({ env, machine, agentPathEnv }: RipgrepRunnerNeeds): RunRipgrep {
  const { platform, arch } = machine
  const bundled = `@vscode/ripgrep-${platform}-${arch}/bin/${platform === 'win32' ? 'rg.exe' : 'rg'}`
  const ripgrepBin = createRipgrepLookup({
    env,
    bundledCopies: () => [createRequire(import.meta.url).resolve(bundled)],
  })

  return (args, cwd) =>
    new Promise<string | null>(resolve =>
      execFile(
        ripgrepBin(),
        ['--no-config', ...args],
        { cwd, env: agentPathEnv(), timeout: TIMEOUT_MS, maxBuffer: MOST_OUTPUT, killSignal: 'SIGKILL' },
        (error, stdout) => resolve(!error || error.code === NOTHING_FOUND ? stdout : null),
      ),
    ).catch(() => null)
}

/** The files below a folder that no ignore file hides, by relative path. */
export async function ripgrepFiles(run: RunRipgrep, root: string, args: string[]): Promise<string[] | null> {
  const output = await run(['--files', '--null', '--hidden', '--no-require-git', ...args, '.'], root)
  if (output === null) return null
  // Paths begin with "./".
  return output.split('\0').flatMap(path => (path ? path.slice(2).replaceAll(sep, '/') : []))
}
