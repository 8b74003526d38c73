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
