/** The file of voice events. Each line carries the digest of the line before it, so that a changed past shows. */
import { open, readFile } from 'node:fs/promises'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { appendJsonLines } from '../../base/files/jsonLinesFile'
import { type Fields, recordOf } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import { sha256 } from '../../base/sha256'
import { compactVoiceTelemetryEvent } from './record'

/** Far more than any record. */
const TAIL_BYTES = 65_536

const inTurn = createKeyedQueue()

/** Returns the record as written. After a torn line it starts a new one, chained to the torn rest. */
export function appendVoiceTelemetryEvent(file: string, payload: unknown): Promise<Fields> {
  const event = compactVoiceTelemetryEvent(payload)
  return inTurn(file, async () => {
    const record = { ...event, prev_hash: hashTelemetryLine(await readLastTelemetryLine(file)) }
    await appendJsonLines(file, [record])
    return record
  })
}

/** The events of the newest lines, oldest first, each with the number of its line. */
export async function readVoiceTelemetryEvents(file: string, limit?: unknown): Promise<Fields[]> {
  const lines = await readLines(file)
  const start = Math.max(0, lines.length - Math.max(1, Math.floor(Number(limit) || 200)))
  return lines.slice(start).flatMap((line, index) => {
    const event = jsonOf(line)
    return event === undefined ? [] : { ...recordOf(event), __line: start + index + 1 }
  })
}

/** `prior`, from an earlier report, also reveals a file that was rewritten from its first line. */
export async function verifyVoiceTelemetryChain(
  file: string,
  prior?: { headHash: string | null; lines: number },
) {
  const lines = await readLines(file)
  const links = lines.map((line, index) => {
    const record = jsonOf(line)
    if (!isRecord(record)) return 'unreadable'
    if (!('prev_hash' in record)) return 'unchained'
    return record.prev_hash === hashTelemetryLine(lines[index - 1]) ? 'chained' : 'mismatched'
  })
  const brokenAt = links.findIndex(link => link === 'unreadable' || link === 'mismatched') + 1 || null
  const anchor =
    prior?.headHash && Number.isInteger(prior.lines) && prior.lines > 0
      ? {
          status: hashTelemetryLine(lines[prior.lines - 1]) === prior.headHash ? 'retained' : 'rebuilt',
          priorHeadHash: prior.headHash,
          priorLines: prior.lines,
        }
      : { status: 'unanchored' }
  return {
    ok: !brokenAt && anchor.status !== 'rebuilt',
    lines: lines.length,
    chained: links.filter(link => link === 'chained').length,
    unchained: links.filter(link => link === 'unchained').length,
    brokenAt,
    orphaned: links[0] === 'mismatched',
    headHash: hashTelemetryLine(lines.at(-1)),
    anchor,
  }
}

const hashTelemetryLine = (line: string | undefined): string | null =>
  line === undefined ? null : sha256(line)

const linesOf = (text: string) => text.split('\n').filter(Boolean)

/** An unreadable log counts as empty. */
const readLines = async (file: string) =>
  linesOf(await inTurn(file, () => readFile(file, 'utf8')).catch(() => ''))

async function readLastTelemetryLine(file: string): Promise<string | undefined> {
  // If the file exists but can't be opened, appending fails.
  const handle = await open(file).catch(() => undefined)
  if (!handle) return undefined
  try {
    const start = Math.max(0, (await handle.stat()).size - TAIL_BYTES)
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(TAIL_BYTES), 0, TAIL_BYTES, start)
    return linesOf(buffer.toString('utf8', 0, bytesRead)).at(-1)
  } finally {
    await handle.close()
  }
}
