/**
 * JSON-RPC 2.0 with a program that also asks and tells things by itself. Both sides number their requests from the start,
 * so an id alone says nothing: a message with a `method` is never a reply.
 */
import type { Writable } from 'node:stream'
import { isRecord } from '../json/json'

const TIMEOUT_MS = 15_000

export interface RpcMessage {
  id?: number | string | null
  method?: string
  params?: object
  result?: unknown
  error?: { code?: number; message?: string; data?: unknown }
}

export interface JsonRpcOptions {
  /** The other side's name in "<label> <method> timed out after <n>ms". */
  label: string
  timeoutMs?: number
  /** Answers through `write`, with the same id. Without it, requests go to `onNotification`. */
  onRequest?: (message: RpcMessage, rpc: JsonRpc) => void
  onNotification?: (message: RpcMessage, rpc: JsonRpc) => void
}

export interface JsonRpc {
  /**
   * Fails with the other side's words (its whole error is the `cause`), or when there is no answer in time. An `idle`
   * request counts its time from the last sign of life. An empty result is an empty record.
   */
  request<Answer = unknown>(
    method: string,
    params?: object,
    timeoutMs?: number,
    options?: { idle?: boolean },
  ): Promise<Answer>
  /** Sends a notification or an answer. */
  write(message: RpcMessage): Promise<unknown>
  /** Takes whatever came in. True for the reply to a request that still waited. */
  take(message: unknown): boolean
  /** The other side has shown life by something that is no message. */
  noteActivity(): void
  /** Somebody waits for an answer. */
  isWaiting(): boolean
  /** Fails all open requests. */
  fail(error: Error): void
}

/** Fails when the program doesn't take it any more. */
export const writeJsonLine = (stream: Writable, message: unknown): Promise<void> =>
  new Promise((resolve, reject) =>
    stream.write(`${JSON.stringify(message)}\n`, error => (error ? reject(error) : resolve())),
  )

/** Over any transport: `send` sends one message, and fails when that is impossible. */
export function createJsonRpc(send: (message: object) => Promise<unknown>, options: JsonRpcOptions): JsonRpc {
  const {
    label,
    timeoutMs: usualTimeoutMs = TIMEOUT_MS,
    onNotification,
    onRequest = onNotification,
  } = options
  const waiting = new Map<unknown, (answer: RpcMessage | Error) => void>()
  const idleTimers = new Set<NodeJS.Timeout>()
  let lastId = 0

  const rpc: JsonRpc = {
    request<Answer>(method: string, params?: object, timeoutMs = usualTimeoutMs, { idle = false } = {}) {
      const id = ++lastId
      return new Promise<Answer>((resolve, reject) => {
        const settle = (answer: RpcMessage | Error) => {
          clearTimeout(timer)
          idleTimers.delete(timer)
          waiting.delete(id)
          if (answer instanceof Error) reject(answer)
          else if (answer.error) reject(failureOf(answer.error))
          else resolve((answer.result ?? {}) as Answer)
        }
        const late = () => settle(new Error(`${label} ${method} timed out after ${timeoutMs}ms`))
        const timer = setTimeout(late, timeoutMs).unref()
        if (idle) idleTimers.add(timer)
        waiting.set(id, settle)
        rpc.write({ id, method, params }).catch(settle)
      })
    },

    write: async message => send({ jsonrpc: '2.0', ...message }),

    take(value) {
      rpc.noteActivity()
      if (!isRecord(value)) return false
      const message: RpcMessage = value
      if (message.method) {
        const handler = message.id === undefined || message.id === null ? onNotification : onRequest
        handler?.(message, rpc)
        return false
      }
      const settle = waiting.get(message.id)
      settle?.(message)
      return settle !== undefined
    },

    noteActivity() {
      for (const timer of idleTimers) timer.refresh()
    },

    isWaiting: () => waiting.size > 0,

    fail(error) {
      for (const settle of waiting.values()) settle(error)
    },
  }
  return rpc
}

const failureOf = (error: NonNullable<RpcMessage['error']>) =>
  new Error(error.message || JSON.stringify(error), { cause: error })
