/** The stand-in for the product's command-line tool, with a memory of its own for the running test. */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { temporaryFolder } from '../../support/temporaryFolder'

export interface NuvroCall {
  args: string[]
  cwd: string
  pid: number
  /** The variables that begin with NUVRO_. */
  env: Record<string, string>
}

type Failure =
  'refuses' | 'is busy' | 'does nothing' | 'crashes' | 'hangs' | 'hangs afterwards' | 'prints a banner'

export const fakeNuvroBin = fileURLToPath(new URL('nuvro.js', import.meta.url))

export function fakeNuvro() {
  const folder = temporaryFolder()
  const calls = join(folder, 'calls.jsonl')
  return {
    /** For whoever starts the tool: this process, or the application that runs for the test. */
    env: { NUVRO_CLI_BIN: fakeNuvroBin, FAKE_NUVRO: folder },
    /** Every call so far, the oldest first. */
    calls: (): NuvroCall[] =>
      existsSync(calls) ? readFileSync(calls, 'utf8').trim().split('\n').map(lineOf) : [],
    /** From now on these commands (`init`, `task new`, `--version`) fail in these ways; all others work. */
    fail: (failures: Record<string, Failure>) =>
      writeFileSync(join(folder, 'failures.json'), JSON.stringify(failures)),
    /** From now on these commands (`mission run`, `feed talk --help`) change nothing, and print this: a text as it is, else as JSON. */
    answer: (answers: Record<string, { prints: unknown; status?: number }>) =>
      writeFileSync(join(folder, 'answers.json'), JSON.stringify(answers)),
  }
}

const lineOf = (line: string): NuvroCall => JSON.parse(line)
