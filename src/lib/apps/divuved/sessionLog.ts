/**
 * The desktop's access to the session log. Reads and writes are queued, so two starts can't both pass the check, and no
 * slow poll is answered after a later click.
 */
import { randomUUID } from 'node:crypto'
import { mkdir, readFile, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Divuved99Kind } from '../../../types'
import { checkPayload } from '../../base/answers'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { ifMissing } from '../../base/errors'
import { appendJsonLines } from '../../base/files/jsonLinesFile'
import { allowedLength } from './lengths'
import { type LogRecord, Note, parseSessionLog } from './records'
import { type ReplayState, sessionState } from './replay'

export const defaultLogPath = (home: string, env: NodeJS.ProcessEnv): string =>
  env.NUVRO_99_LOG || join(home, '.nuvro/99/sessions.jsonl')

export type SessionLog = ReturnType<typeof createDivuved99>

type Stamp = { at: string; source: 'mac' }

export function createDivuved99({ logPath, now = Date.now }: { logPath: string; now?: () => number }) {
  const inTurn = createKeyedQueue()
  let cache: { version: string; records: LogRecord[] } | undefined

  const transition = (type: 'pause' | 'resume') =>
    write(({ current }, stamp) => {
      if (!current) throw new Error('No Divuved 99 session is running.')
      if ((current.pausedAt === undefined) !== (type === 'pause'))
        throw new Error(`Cannot ${type} this Divuved 99 session.`)
      return { v: 1, type, id: current.id, ...stamp }
    })

  return {
    /** Also records the end of sessions that have run out. */
    refreshAsync: () => inTurn(logPath, refresh),

    async start(kind: Divuved99Kind, minutes: number) {
      if (!allowedLength(kind, minutes)) throw new Error('Choose an allowed focus or meditation length.')
      return write(({ current }, stamp) => {
        if (current) throw new Error('A Divuved 99 session is already running.')
        return { v: 1, type: 'start', id: randomUUID(), kind, planned_min: minutes, ...stamp }
      })
    },

    pause: () => transition('pause'),
    resume: () => transition('resume'),

    async stop(note?: string) {
      checkPayload(Note, note, 'A session note must be one line.')
      return write(
        ({ current }, stamp) =>
          current && { v: 1, type: 'end', id: current.id, status: 'partial', ...stamp, note },
      )
    },
  }

  function write(recordFor: (state: ReplayState, stamp: Stamp) => LogRecord | null): Promise<ReplayState> {
    return inTurn(logPath, async () => {
      const before = await refresh()
      const record = recordFor(before, { at: new Date(before.now).toISOString(), source: 'mac' })
      if (!record) return before
      await append([record])
      return { ...(await refresh()), completed: before.completed }
    })
  }

  async function refresh(): Promise<ReplayState> {
    const state = sessionState(await readRecords(), now())
    if (state.completed.length > 0) await append(state.completed.map(({ end }) => end.record))
    return state
  }

  async function readRecords(): Promise<LogRecord[]> {
    const file = await stat(logPath).catch(ifMissing)
    const version = file ? [file.dev, file.ino, file.size, file.mtimeMs].join() : 'missing'
    if (cache?.version !== version)
      cache = { version, records: file ? parseSessionLog(await readFile(logPath, 'utf8')) : [] }
    return cache.records
  }

  async function append(records: LogRecord[]): Promise<void> {
    await mkdir(dirname(logPath), { recursive: true, mode: 0o700 })
    await appendJsonLines(logPath, records, { mode: 0o600 })
  }
}
