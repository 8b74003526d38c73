/** A Mac with Apple silicon for the running test. Its system programs do nothing and remember their calls. */
import { existsSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { detectMachine, type MachineDescription } from '../../../src/lib/base/machine'
import { temporaryFolder } from '../../support/temporaryFolder'

const programs = [
  'afplay',
  'codesign',
  'defaults',
  'launchctl',
  'lsof',
  'mdfind',
  'nuvro-computer-helper',
  'open',
  'osacompile',
  'osascript',
  'pbcopy',
  'plutil',
  'pmset',
  'sandbox-exec',
  'say',
  'screencapture',
  'security',
  'sips',
  'swiftc',
  'sysctl',
  'xcrun',
] as const

export type MacProgram = (typeof programs)[number]

export interface MacCall {
  program: MacProgram
  args: string[]
  /** Its standard input, if the real one reads it. */
  input?: string
}

export interface MacAnswer {
  /** Only for calls whose arguments or input hold this text. */
  when?: string
  stdout?: string
  stderr?: string
  status?: number
  hangs?: true
  /** An address that gets the arguments and answers. */
  relay?: string
}

export function fakeMac({ arch = 'arm64' as NodeJS.Architecture } = {}) {
  const folder = temporaryFolder()
  const description: MachineDescription = { platform: 'darwin', arch, programs: [...programs] }
  writeFileSync(join(folder, 'machine.json'), JSON.stringify(description))
  for (const name of programs)
    symlinkSync(fileURLToPath(new URL('program.js', import.meta.url)), join(folder, name))
  const env = { TARQUEN_FAKE_MACHINE: folder }
  const record = join(folder, 'calls.jsonl')
  return {
    /** For a test's application or script. */
    env,
    /** For a part tested alone. */
    machine: detectMachine(env),
    /** The calls so far, of one program or of all, the oldest first. */
    calls: (program?: MacProgram): MacCall[] =>
      (existsSync(record) ? readFileSync(record, 'utf8') : '')
        .split('\n')
        .filter(Boolean)
        .map(line => JSON.parse(line))
        .filter(call => !program || call.program === program),
    /** A launch agent's file as launchd read it, even if the file has changed since. */
    loadedAgent: (label: string) => readFileSync(join(folder, 'loaded', label), 'utf8'),
    /** From now on the program gives the first of these answers that fits its call. */
    answer: (program: MacProgram, ...answers: MacAnswer[]) =>
      writeFileSync(join(folder, `${program}.answers.json`), JSON.stringify(answers)),
  }
}
