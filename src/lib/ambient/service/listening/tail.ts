/** Follows the two files that the listener writes: the transcript, of which only new bytes are read, and its health. */
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { text } from 'node:stream/consumers'
import { singleFlight } from '../../../base/async/singleFlight'
import { readTextOrEmpty } from '../../../base/files/fileProbes'
import { type ReadPosition, readNewLines } from '../../../base/files/jsonLinesFile'
import { type Fields, finiteNumber, textOf } from '../../../base/json/fields'
import { isRecord, jsonOf } from '../../../base/json/json'
import { briefly } from '../failures'
import type { LaneContext } from '../session'
import { linesOf } from '../speechText'

export const CONTEXT_LINES = 3

export interface TailNeeds {
  onLine(line: string): void
  listenerPid(): number | null
}

export function createTail(context: LaneContext, { onLine, listenerPid }: TailNeeds) {
  const { session, timings, emit, logEvent } = context
  const { live, mic } = session.folder
  let position: ReadPosition | undefined
  let health: Fields | undefined
  let healthText = ''
  let timer: NodeJS.Timeout | undefined

  async function readHealth(): Promise<void> {
    const pid = listenerPid()
    const reported = await readTextOrEmpty(mic)
    // Ignores reports of a listener that has gone.
    if (!pid || pid !== listenerPid() || reported === healthText) return
    healthText = reported
    const value = reported ? jsonOf(reported) : null
    if (value === undefined) return
    health = isRecord(value) ? value : undefined
    if (session.state === 'starting' && health?.status === 'listening') {
      session.state = 'listening'
      session.lastError = ''
    }
    emit()
  }

  const poll = singleFlight(async () => {
    await readHealth()
    // The next poll retries a failed read.
    const read = await readNewLines(live, position).catch(() => undefined)
    position = read?.position ?? position
    for (const line of linesOf(read?.text ?? ''))
      try {
        onLine(line)
      } catch (error) {
        logEvent('line_error', { ok: false, message: briefly(error) })
      }
  })

  return {
    /** Lines of the day's earlier sessions are never replayed, but the last ones are context for an early wake. */
    async skipToEnd(): Promise<void> {
      const found = await stat(live).catch(() => undefined)
      position = found && { offset: found.size, inode: found.ino }
      session.recentLines = linesOf(await readTranscriptEnd(live, 8000)).slice(-CONTEXT_LINES)
    },

    start(): void {
      timer = setInterval(poll, timings.listenPollMs)
    },

    stop: () => clearInterval(timer),

    /** Polls twice, as the first may have begun before the last line was written. */
    readRest: () => poll().then(poll),

    markRecovering(): void {
      health = { status: 'recovering', message: 'Microphone stopped. Reconnecting.' }
      healthText = ''
    },

    health: () =>
      health
        ? {
            status: textOf(health.status),
            message: textOf(health.message),
            restarts: finiteNumber(health.restarts) ?? 0,
            at: textOf(health.at),
          }
        : null,
  }
}

/** The last characters, however long the day has been. Empty when they can't be read. */
export async function readTranscriptEnd(file: string, characters: number): Promise<string> {
  try {
    const start = Math.max(0, (await stat(file)).size - 4 * characters)
    return (await text(createReadStream(file, { start }))).slice(-characters)
  } catch {
    return ''
  }
}
