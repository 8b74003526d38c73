/** A coding engine's program, which speaks in lines of JSON. However it ends, whatever it has started ends with it. */
import { writeJsonLine } from '../base/process/jsonRpc'
import { readJsonLines } from '../base/process/readLines'
import { spawnTied } from '../base/process/tiedChild'
import { programsLeftOut } from '../security/folderTrust/quietGit'

/** A window waits 4 seconds for the answer to its stop. */
const GRACE_MS = 3000

/** Programs that the engine left running may hold its output open. */
const LAST_OUTPUT_MS = 500

/** An engine that goes on complaining for days must not fill the memory. */
const LONGEST_COMPLAINT = 10_000

export interface EngineProgramOptions {
  cwd: string
  /** For a program that is told later to work in `cwd`, and must not be started there. */
  startsIn?: string
  env: NodeJS.ProcessEnv
  /** Its whole standard input, or `open` for what is written later; without it there is none. */
  input?: string | 'open'
  /** Gets the value of each JSON line that it prints; lines that are none are left out. */
  onMessage?: (message: unknown) => void
  /** Gets all that it prints, piece by piece. */
  onOutput?: (text: string) => void
  /** What it prints as errors and matches this is no complaint. */
  ignoreStderrPattern?: RegExp
  /** Its own time between being asked to end and being killed. */
  graceMs?: number
}

export interface EngineProgram {
  readonly pid: number | undefined
  /** Its exit code, null when a signal ended it. Fails when it couldn't be started. */
  readonly exit: Promise<number | null>
  readonly closed: boolean
  /** The beginning of what it printed as errors. */
  complaint(): string
  /** Fails when the program doesn't take it any more. */
  write(message: unknown): Promise<void>
  /** Tells it to end, and sees to it that it does. */
  destroy(): void
  /** Called at once, while `exit` waits for the last output. */
  onExit(listener: (signal: NodeJS.Signals | null) => void): void
}

export type EnginePrograms = ReturnType<typeof createEnginePrograms>

export interface EngineProgramsNeeds {
  graceMs?: number
  /** What a folder adds to the environment of whatever is started there. */
  envIn?: (folder: string) => NodeJS.ProcessEnv | undefined
}

export function createEnginePrograms({ graceMs = GRACE_MS, envIn }: EngineProgramsNeeds = {}) {
  return {
    /** What git leaves out of the repository's programs where an engine is started in the folder now. Empty for nothing. */
    programsLeftOut: (folder: string): string => programsLeftOut(envIn?.(folder) ?? {}),

    /** Throws what the system refuses at once, such as arguments that are too long. */
    start(command: string, args: string[], options: EngineProgramOptions): EngineProgram {
      const { cwd, startsIn = cwd, env, input, onMessage, onOutput, ignoreStderrPattern } = options
      const { child, end } = spawnTied(command, args, {
        cwd: startsIn,
        env: { ...env, ...envIn?.(cwd) },
        graceMs: options.graceMs ?? graceMs,
        stdio: [input === undefined ? 'ignore' : 'pipe', 'pipe', 'pipe'],
      })
      const { pid, stdin, stdout, stderr } = child
      let closed = false
      let complaint = ''

      if (onMessage) readJsonLines(stdout!, onMessage)
      if (onOutput) stdout!.setEncoding('utf8').on('data', onOutput)
      stderr!.setEncoding('utf8').on('data', (text: string) => {
        if (complaint.length < LONGEST_COMPLAINT && !ignoreStderrPattern?.test(text)) complaint += text
      })
      // `write` itself reports the failure.
      stdin?.on('error', () => {})
      if (input !== undefined && input !== 'open') stdin!.end(input)

      const exit = new Promise<number | null>((resolve, reject) => {
        child.on('error', reject)
        child.on('close', resolve)
        // After a long block of this process there is still output to read when the time is up.
        child.on('exit', code => setTimeout(() => setImmediate(resolve, code), LAST_OUTPUT_MS))
      }).finally(() => {
        closed = true
        stdout!.destroy()
        stderr!.destroy()
      })

      return {
        pid,
        exit,
        get closed() {
          return closed
        },
        complaint: () => complaint.trim(),
        write: message => writeJsonLine(stdin!, message),
        destroy: () => void end(),
        onExit: listener => void child.once('exit', (_code, signal) => listener(signal)),
      }
    },
  }
}
