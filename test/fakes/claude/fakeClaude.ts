/** The stand-in for Claude Code, with a memory of its own for the running test. */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { temporaryFolder } from '../../support/temporaryFolder'

export interface ClaudeCall {
  pid: number
  args: string[]
  cwd: string
  /** The variables that tell Claude about accounts and services. */
  env: Record<string, string>
  /** Missing if the process was only started, to wait for messages. */
  message?: string
}

export const fakeClaudeBin = fileURLToPath(new URL('claude.js', import.meta.url))

export function fakeClaude(folder = temporaryFolder()) {
  const calls = join(folder, 'calls.jsonl')
  return {
    /** Named by every process of the stand-in. */
    folder,
    /** For the starter of Claude: this process, or the application that runs for the test. */
    env: { TARQUEN_CLAUDE_BIN: fakeClaudeBin, FAKE_CLAUDE: folder },
    /** Ends the reply to "walks the rows". */
    enough: () => writeFileSync(join(folder, 'enough'), ''),
    /** Every start and every message so far, the oldest first. */
    calls: (): ClaudeCall[] =>
      existsSync(calls)
        ? readFileSync(calls, 'utf8')
            .trim()
            .split('\n')
            .map(line => JSON.parse(line))
        : [],
  }
}

/** A file in Claude's place that can't be started. */
export function brokenClaude(): string {
  const program = join(temporaryFolder(), 'claude')
  writeFileSync(program, '#!/nowhere/node\n', { mode: 0o755 })
  return program
}
