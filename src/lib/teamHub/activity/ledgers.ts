/** The two files that tell what a team has done: the member feed and the task episodes. Both only grow. */
import { join } from 'node:path'
import { ifMissing } from '../../base/errors'
import type { Fields } from '../../base/json/fields'
import { isRecord, jsonOf } from '../../base/json/json'
import { open } from '../../projects/ownFiles'

export const MAX_SCAN_LINES = 4000

const CHUNK_BYTES = 512 * 1024

export interface Ledgers {
  feedText: string
  episodeText: string
}

/** The end of each file, as far as a scan looks. A missing file is empty; any other failure rejects. */
export async function readLedgers(root: string): Promise<Ledgers> {
  const [feedText, episodeText] = await Promise.all([
    readEnd(join(root, '.nuvro/state/tuskel-feed.jsonl')),
    readEnd(join(root, '.nuvro/state/task_episodes.jsonl')),
  ])
  return { feedText, episodeText }
}

/** The records among the last lines, and whether there were more lines. */
export function scanLedger(text: string): { entries: Fields[]; capped: boolean } {
  const lines = filledLines(text)
  const entries = lines.slice(-MAX_SCAN_LINES).map(jsonOf).filter(isRecord)
  return { entries, capped: lines.length > MAX_SCAN_LINES }
}

const filledLines = (text: string) => text.split('\n').filter(line => line.trim())

/** Reads until the text holds one line too many. Only that first one can be cut, and it isn't scanned. */
async function readEnd(file: string): Promise<string> {
  const handle = await open(file).catch(ifMissing)
  if (!handle) return ''
  try {
    const { size } = await handle.stat()
    for (let wanted = CHUNK_BYTES; ; wanted *= 4) {
      const length = Math.min(wanted, size)
      const { buffer, bytesRead } = await handle.read(Buffer.alloc(length), 0, length, size - length)
      const text = buffer.toString('utf8', 0, bytesRead)
      if (length === size || filledLines(text).length > MAX_SCAN_LINES) return text
    }
  } finally {
    await handle.close()
  }
}
