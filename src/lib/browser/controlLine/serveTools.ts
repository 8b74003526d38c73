/**
 * The part of the Model Context Protocol that a tool server needs. It starts with every chat, so it loads no library.
 */
import { once } from 'node:events'
import type { Readable, Writable } from 'node:stream'
import { type Fields, recordOf, textOf } from '../../base/json/fields'
import { jsonOf } from '../../base/json/json'
import { readLines } from '../../base/process/readLines'

/** Used if the client names no version. Tools are called in the same way in all versions. */
const PROTOCOL_VERSION = '2025-06-18'

export interface ToolServer {
  name: string
  tools: readonly { name: string }[]
  /** Never fails. The signal aborts when the engine cancels the call. */
  callTool(
    name: string,
    args: Fields,
    givenUp: AbortSignal,
  ): Promise<{ content: Fields[]; isError?: boolean }>
}

/** Runs calls in parallel. Settles when the input has ended and all of them are answered. */
export async function serveTools(server: ToolServer, input: Readable, output: Writable): Promise<void> {
  const answering = new Map<Promise<void>, { id: unknown; call: AbortController }>()
  const send = (id: unknown, answer: Fields) =>
    void output.write(`${JSON.stringify({ jsonrpc: '2.0', id, ...answer })}\n`)

  readLines(input, line => {
    if (!line.trim()) return
    const message = jsonOf(line)
    if (message === undefined) return send(null, failure(-32700, 'Parse error'))
    if (Array.isArray(message)) return send(null, failure(-32600, 'Send one message at a time'))
    const { id = null, method, params } = recordOf(message)
    if (method === 'notifications/cancelled') return giveUp(recordOf(params).requestId)
    if (id === null) return
    const call = new AbortController()
    const answered = answer(server, textOf(method), recordOf(params), call.signal).then(reply => {
      send(id, reply)
      answering.delete(answered)
    })
    answering.set(answered, { id, call })
  })
  await once(input, 'end')
  await Promise.all(answering.keys())

  function giveUp(requestId: unknown): void {
    for (const { id, call } of answering.values()) if (id === requestId) call.abort()
  }
}

async function answer(
  { name, tools, callTool }: ToolServer,
  method: string,
  params: Fields,
  givenUp: AbortSignal,
): Promise<Fields> {
  switch (method) {
    case 'initialize': {
      const protocolVersion = textOf(params.protocolVersion) || PROTOCOL_VERSION
      return {
        result: { protocolVersion, capabilities: { tools: {} }, serverInfo: { name, version: '1.0.0' } },
      }
    }
    case 'ping':
      return { result: {} }
    case 'tools/list':
      return { result: { tools } }
    case 'tools/call': {
      const tool = tools.find(tool => tool.name === params.name)
      if (!tool) return failure(-32602, `Unknown tool: ${params.name}`)
      return { result: await callTool(tool.name, recordOf(params.arguments), givenUp) }
    }
    default:
      return failure(-32601, `Method not found: ${method}`)
  }
}

const failure = (code: number, message: string) => ({ error: { code, message } })
