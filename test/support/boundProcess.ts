import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process'

/**
 * Starts a program that ends with this process, even if this is killed: an aborted test run leaves nothing behind. (On
 * Linux, where the system offers it.)
 */
export function startBound(program: string, args: string[], options: SpawnOptions): ChildProcess {
  return process.platform === 'linux'
    ? spawn('setpriv', ['--pdeathsig', 'KILL', program, ...args], options)
    : spawn(program, args, options)
}
