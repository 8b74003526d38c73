/**
 * One turn of Codex's app server, in a temporary thread. Any request from the server is refused, and fails the turn.
 */
import type { ChildProcessWithoutNullStreams } from 'node:child_process'
import { MINUTE_MS } from '../../../base/durations'
import { type Fields, recordOf, textOf } from '../../../base/json/fields'
import { createJsonRpc, type JsonRpc, type RpcMessage, writeJsonLine } from '../../../base/process/jsonRpc'
import { readLines } from '../../../base/process/readLines'
import type { TurnOptions } from './externalArgs'

const MOST_HELD = 1000

export interface BridgeOptions {
  /** Receives the agent's text. */
  output: { write(text: string): unknown }
  /** Receives the output of its commands. */
  errors: { write(text: string): unknown }
  timeoutMs?: number
}

export class ExternalCodexBridge {
  private readonly connection: JsonRpc
  private readonly timer: NodeJS.Timeout
  private readonly turn: Promise<Fields>
  private settle!: (outcome: Fields | Error) => void
  private isStopped = false
  private threadId = ''
  private turnId = ''
  /** Messages that arrived before the server acknowledged the turn. */
  private readonly held: RpcMessage[] = []
  /** By item. */
  private readonly streamed = new Map<unknown, string>()

  constructor(
    server: ChildProcessWithoutNullStreams,
    private readonly options: BridgeOptions,
  ) {
    const { errors, timeoutMs = 15 * MINUTE_MS } = options
    this.turn = new Promise((resolve, reject) => {
      this.settle = outcome => (outcome instanceof Error ? reject(outcome) : resolve(outcome))
    })
    // The turn may fail before `run` waits for it.
    this.turn.catch(() => {})
    this.timer = setTimeout(() => this.fail(new Error('Native Codex turn timed out')), timeoutMs)
    this.connection = createJsonRpc(
      message => writeJsonLine(server.stdin, { ...message, jsonrpc: undefined }),
      {
        label: 'Codex',
        timeoutMs,
        onRequest: request => this.refuse(request),
        onNotification: notification => this.hear(notification),
      },
    )
    readLines(server.stdout, line => this.receive(line))
    server.stderr.setEncoding('utf8').on('data', text => errors.write(text))
    server.stdin.on('error', error => this.fail(error))
    server.on('error', error => this.fail(error))
    const exited = (code: number | null, signal: string | null) =>
      this.fail(new Error(`Codex app-server exited before its result (${signal ?? code})`))
    // After the exit, the last lines may still arrive, and a child of the server may keep the pipe open.
    server.on('close', exited).on('exit', (...end) => setTimeout(exited, 1000, ...end).unref())
  }

  async run({ model, effort, prompt }: TurnOptions, cwd: string): Promise<Fields> {
    await this.rpc('initialize', {
      clientInfo: { name: 'nuvro_native_sealed_fix', version: '1.0.0' },
      capabilities: { experimentalApi: true },
    })
    await this.connection.write({ method: 'initialized', params: {} })
    const common = { cwd, model, approvalPolicy: 'never' }
    const { thread } = await this.rpc('thread/start', { ephemeral: true, ...common })
    this.threadId = textOf(recordOf(thread).id)
    if (!this.threadId) throw new Error('Codex app-server returned no thread id')
    const { turn } = await this.rpc('turn/start', {
      threadId: this.threadId,
      input: [{ type: 'text', text: prompt }],
      effort,
      sandboxPolicy: { type: 'externalSandbox', networkAccess: 'enabled' },
      ...common,
    })
    this.turnId = textOf(recordOf(turn).id)
    if (!this.turnId) throw new Error('Codex app-server returned no turn id')
    for (const notification of this.held.splice(0)) this.hear(notification)
    return this.turn
  }

  /** Only the first failure counts, and only before the turn has completed. */
  fail(error: Error): void {
    this.close()
    this.connection.fail(error)
    this.settle(error)
  }

  close(): void {
    this.isStopped = true
    clearTimeout(this.timer)
  }

  private async rpc(method: string, params: object): Promise<Fields> {
    if (this.isStopped) throw new Error('Native Codex turn has already stopped')
    return this.connection.request<Fields>(method, params).catch((error: Error) => {
      throw error.cause ? failureOf(error.cause, 'Codex RPC failed') : error
    })
  }

  private receive(line: string): void {
    if (this.isStopped) return
    try {
      this.connection.take(JSON.parse(line))
    } catch (error) {
      this.fail(error as Error)
    }
  }

  private refuse({ id, method }: RpcMessage): void {
    const error = { code: -32000, message: 'Native fix execution does not grant approval or user input' }
    // The turn fails even if the server doesn't get this.
    this.connection.write({ id, error }).catch(() => {})
    this.fail(new Error(`Codex requested authority or input: ${method}`))
  }

  private hear(notification: RpcMessage): void {
    const { method = '' } = notification
    const params = recordOf(notification.params)
    const handle = this.handlers.get(method)
    if (this.isStopped || !handle || !this.threadId || params.threadId !== this.threadId) return
    const turnId = method === 'turn/completed' ? recordOf(params.turn).id : params.turnId
    if (!this.turnId) {
      if (this.held.push(notification) > MOST_HELD)
        this.fail(new Error('Too many Codex notifications before turn acknowledgement'))
    } else if (turnId === this.turnId) handle(params)
  }

  private readonly handlers = new Map<string, (params: Fields) => unknown>(
    Object.entries({
      'item/agentMessage/delta': ({ itemId, delta }: Fields) => {
        this.streamed.set(itemId, (this.streamed.get(itemId) ?? '') + textOf(delta))
        this.options.output.write(textOf(delta))
      },
      'item/commandExecution/outputDelta': ({ delta }: Fields) => this.options.errors.write(textOf(delta)),
      'item/completed': ({ item }: Fields) => {
        const { type, id, text } = recordOf(item)
        if (type !== 'agentMessage') return
        const [said, whole] = [this.streamed.get(id) ?? '', textOf(text)]
        this.options.output.write(`${whole.startsWith(said) ? whole.slice(said.length) : ''}\n`)
      },
      error: ({ willRetry, error }: Fields) =>
        willRetry === true || this.fail(failureOf(error, 'Codex turn failed')),
      'turn/completed': (params: Fields) => {
        const turn = recordOf(params.turn)
        if (turn.status !== 'completed')
          return this.fail(failureOf(turn.error, `Codex turn ${turn.status || 'failed'}`))
        this.close()
        this.settle(turn)
      },
    }),
  )
}

const failureOf = (error: unknown, otherwise: string) =>
  new Error(textOf(recordOf(error).message) || otherwise)
