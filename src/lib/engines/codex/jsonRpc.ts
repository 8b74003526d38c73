/** Requests to a Codex app server and the answers that belong to them. */
const CODEX_RPC_TIMEOUT_MS = 15_000

export interface RpcMessage {
  id?: number | string
  method?: string
  params?: object
  result?: unknown
  error?: { message?: string }
}

export interface JsonRpc {
  /** Fails with the server's words, or when there is no answer in time. */
  request<Answer = unknown>(method: string, params: object, timeoutMs?: number): Promise<Answer>
  /** Takes the answer to a request; false when the message is none. */
  take(message: RpcMessage): boolean
  /** Somebody waits for an answer. */
  isWaiting(): boolean
  /** No answer will come any more. */
  fail(error: Error): void
}

/** `write` sends one message, and fails when that is impossible. */
export function createJsonRpc(write: (message: object) => Promise<unknown>): JsonRpc {
  const waiting = new Map<unknown, (answer: RpcMessage | Error) => void>()
  let lastId = 0

  return {
    request<Answer>(method: string, params: object, timeoutMs = CODEX_RPC_TIMEOUT_MS) {
      const id = ++lastId
      return new Promise<Answer>((resolve, reject) => {
        const settle = (answer: RpcMessage | Error) => {
          clearTimeout(timer)
          waiting.delete(id)
          if (answer instanceof Error) reject(answer)
          else if (answer.error) reject(new Error(answer.error.message || JSON.stringify(answer.error)))
          else resolve((answer.result ?? {}) as Answer)
        }
        const late = () => settle(new Error(`codex ${method} timed out after ${timeoutMs}ms`))
        const timer = setTimeout(late, timeoutMs).unref()
        waiting.set(id, settle)
        write({ jsonrpc: '2.0', id, method, params }).catch(settle)
      })
    },

    take(message) {
      const settle = message.method === undefined && waiting.get(message.id)
      if (settle) settle(message)
      return Boolean(settle)
    },

    isWaiting: () => waiting.size > 0,

    fail(error) {
      for (const settle of waiting.values()) settle(error)
    },
  }
}
