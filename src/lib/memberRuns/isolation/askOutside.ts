/** How a program in isolation asks for something outside (`outside.ts`). */
import { once } from 'node:events'
import { connect } from 'node:net'
import { readJsonLines } from '../../base/process/readLines'
import type { CodexRun } from './codexRun'

/** Work that outlives the program that asks for it. */
export interface BackgroundRequest {
  words: string[]
  cwd: string
}

export interface CodexRequest {
  run: CodexRun
  prompt: string
  /** The sign-in's folder, unless it is the usual one. */
  codexHome?: string
}

export interface OutsideNews {
  error?: string
  /** Of background work. */
  pid?: number
  /** Of Codex: its outputs, and at last how it ended, which is null after a signal. */
  out?: string
  err?: string
  status?: number | null
}

/** Settles when all has been told. An aborted signal ends Codex. */
export async function askOutside(
  path: string,
  request: BackgroundRequest | CodexRequest,
  hear: (news: OutsideNews) => void,
  stopSignal?: AbortSignal,
): Promise<void> {
  const connection = connect({ path, allowHalfOpen: true })
  readJsonLines(connection, news => hear(news as OutsideNews))
  connection.on('end', () => connection.end())
  connection.write(`${JSON.stringify(request)}\n`)
  stopSignal?.addEventListener('abort', () => connection.end())
  await once(connection, 'close')
}
