/** The connection to one agent program: JSON-RPC over its standard streams. What is said over it is the callers' affair. */
import { setTimeout as pause } from 'node:timers/promises'
import { createJsonRpc, type JsonRpc, type JsonRpcOptions } from '../../base/process/jsonRpc'
import type { EngineProgramOptions, EnginePrograms } from '../engineProgram'
import { errorDetailOf } from '../localEngineError'

/** A program that takes no more input has nearly always ended, and its last words say more than the broken pipe. */
const LAST_WORDS_MS = 1000

export interface AcpClientOptions
  extends JsonRpcOptions,
    Pick<EngineProgramOptions, 'cwd' | 'startsIn' | 'env' | 'graceMs' | 'ignoreStderrPattern'> {
  command: string
  args: string[]
}

export interface AcpClient extends Pick<JsonRpc, 'request' | 'isWaiting'> {
  readonly pid: number | undefined
  /** Settles when the program has ended or couldn't be started, with what its open requests have failed with. */
  readonly ended: Promise<Error>
  isClosed(): boolean
  /** Asks the program and all its children to end, and kills them after the grace. */
  kill(): void
}

/** The program has ended. The message is the beginning of what it printed as errors. */
class AgentExit extends Error {
  readonly exitCode: number | null

  constructor(message: string, exitCode: number | null) {
    super(message)
    this.exitCode = exitCode
  }
}

export const isCrash = (error: unknown): error is AgentExit =>
  error instanceof AgentExit && error.exitCode !== 0

export function createAcpStdioClient(
  programs: Pick<EnginePrograms, 'start'>,
  { command, args, ...options }: AcpClientOptions,
): AcpClient {
  if (!command) throw new Error('ACP command is required')

  const send = (message: object) =>
    program.write(message).catch(async error => {
      throw await Promise.race([ended, pause(LAST_WORDS_MS, error, { ref: false })])
    })
  const rpc = createJsonRpc(send, options)
  const program = programs.start(command, args, {
    ...options,
    input: 'open',
    onMessage: rpc.take,
    onOutput: rpc.noteActivity,
  })
  const ended: Promise<Error> = program.exit.then(
    code => new AgentExit(errorDetailOf(program.complaint()) || `${options.label} exited ${code}`, code),
    error => error,
  )
  void ended.then(rpc.fail)

  return {
    pid: program.pid,
    ended,
    request: rpc.request,
    isWaiting: rpc.isWaiting,
    isClosed: () => program.closed,
    kill: program.destroy,
  }
}
