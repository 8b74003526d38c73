import { execFile } from 'node:child_process'
import { userInfo } from 'node:os'

/** A program of the system, with arguments that are never interpreted by a shell. */
export interface Command {
  program: string
  args: string[]
  env?: Record<string, string>
}

/**
 * Returns a command that runs a PowerShell script. The script finds its input in `$env:INPUT`, where no part of it can
 * become part of the script.
 */
export const powerShell = (script: string, input = ''): Command => ({
  program: 'powershell.exe',
  args: ['-NoProfile', '-NonInteractive', '-Command', `$ErrorActionPreference = 'Stop'; ${script}`],
  env: { INPUT: input },
})

/** Returns a command that runs a script on macOS. The script's `run` gets the values. */
export const macScript = (script: string, ...values: string[]): Command => ({
  program: 'osascript',
  args: ['-l', 'JavaScript', '-e', script, '--', ...values],
})

/**
 * Returns a command that opens something on macOS. A program that starts for it gets our environment and looks for the
 * person's keychain in its home folder. In the demo, that is a folder without one, and a browser would lose its sign-ins.
 */
export const macOpen = (...args: string[]): Command => ({
  program: 'open',
  args,
  env: { HOME: userInfo().homedir },
})

/**
 * Runs a command and returns what it prints. An error carries the exit `code` and the program's own message, but
 * nothing of its input.
 */
export function outputOf({ program, args, env }: Command, input = ''): Promise<string> {
  return new Promise((resolve, reject) => {
    const child = execFile(
      program,
      args,
      { env: { ...process.env, ...env }, windowsHide: true },
      (error, output, complaint) => {
        if (!error) return resolve(output)
        const message = complaint.trim() || `${program} failed (${error.code ?? error.signal}).`
        reject(Object.assign(new Error(message), { code: error.code }))
      },
    )
    // If a program ends without reading its input, its exit code and output tell why.
    child.stdin?.on('error', () => {}).end(input)
  })
}
