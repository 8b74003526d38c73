/** How a program in isolation asks for something outside. */
import { once } from 'node:events'
import { connect } from 'node:net'
import { type Fields, recordOf } from '../../base/json/fields'
import { readJsonLines } from '../../base/process/readLines'
import type { CodexRun } from './codexRun'

export type OutsideRequest =
  /** Background work that goes on when the one who asks has ended. */
  { start: string[]; cwd: string } | { run: CodexRun; prompt: string; codexHome?: string }

/** Settles when all has been told. An aborted signal ends what was started. */
export async function askOutside(
  path: string,
  request: OutsideRequest,
  hear: (news: Fields) => void,
  stopSignal?: AbortSignal,
): Promise<void> {
  const connection = connect({ path, allowHalfOpen: true })
  readJsonLines(connection, news => hear(recordOf(news)))
  connection.on('end', () => connection.end())
  connection.write(`${JSON.stringify(request)}\n`)
  stopSignal?.addEventListener('abort', () => connection.end())
  await once(connection, 'close')
}
