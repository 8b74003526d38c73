import { execFile } from 'node:child_process'

/** A program of the system's, with arguments that no shell ever reads. */
export interface Command {
  program: string
  args: string[]
  env?: Record<string, string>
}

/** The script finds what it works on in `$env:INPUT`, where nothing of it can become part of the script. */
export const powerShell = (script: string, input = ''): Command => ({
  program: 'powershell.exe',
  args: ['-NoProfile', '-NonInteractive', '-Command', `$ErrorActionPreference = 'Stop'; ${script}`],
  env: { INPUT: input },
})

/** The same for macOS: the script's `run` gets the values. */
export const macScript = (script: string, ...values: string[]): Command => ({
  program: 'osascript',
  args: ['-l', 'JavaScript', '-e', script, '--', ...values],
})

/** What the program prints. A failure carries its exit `code` and its own words, and nothing of its input. */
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
    // A program that ends without reading has said why.
    child.stdin?.on('error', () => {}).end(input)
  })
}
