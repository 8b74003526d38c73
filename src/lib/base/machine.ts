/**
 * The computer that we run on. Features and scripts are handed this value and never ask the process, so that a test
 * can make any computer a Mac (test/fakes/mac).
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

export interface Machine {
  platform: NodeJS.Platform
  arch: NodeJS.Architecture
  /** What to start for one of the system's own programs, such as `osascript` or `/usr/bin/open`. */
  program(command: string): string
  /** Such as "Apple M2 Pro". Empty when it can't be read, and everywhere but on a Mac. */
  chip(): Promise<string>
}

/** What machine.json in a stand-in's folder holds. The programs lie beside it. */
export interface MachineDescription extends Pick<Machine, 'platform' | 'arch'> {
  programs: string[]
}

/** For how processes, pipes and variables work, which no stand-in changes. Everything else asks the Machine. */
export const runsOnWindows = process.platform === 'win32'

/**
 * No word in a variable makes this another computer: it has to name a folder that was prepared for it. One that
 * wasn't is an error, or a test would reach the real programs.
 */
export function detectMachine({ TARQUEN_FAKE_MACHINE: folder = '' }: NodeJS.ProcessEnv): Machine {
  const { platform, arch, programs }: MachineDescription = folder
    ? JSON.parse(readFileSync(join(folder, 'machine.json'), 'utf8'))
    : { platform: process.platform, arch: process.arch, programs: [] }

  function program(command: string): string {
    const name = command.slice(command.lastIndexOf('/') + 1)
    return programs.includes(name) ? join(folder, name) : command
  }

  async function chip(): Promise<string> {
    if (platform !== 'darwin') return ''
    // Loaded here, because every script's start would pay for it.
    const { execFile } = await import('node:child_process')
    return new Promise(resolve =>
      execFile(
        program('/usr/sbin/sysctl'),
        ['-n', 'machdep.cpu.brand_string'],
        // On a Mac that is busy with its start. Without an answer nobody offers what needs this chip.
        { timeout: 20_000 },
        (error, name) => resolve(error ? '' : name.trim()),
      ),
    )
  }

  return { platform, arch, program, chip }
}
