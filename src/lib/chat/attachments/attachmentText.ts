/** As much of a file's text as a prompt takes. */
import { stat } from 'node:fs/promises'
import { readFilePrefix } from '../../base/files/readFilePrefix'
import type { Machine } from '../../base/machine'
import { runBufferedCommand } from '../../base/process/runBufferedCommand'

export const ATTACHMENT_TEXT_LIMIT = 12_000
const MOST_BYTES_PER_CHARACTER = 4

export interface AttachmentText {
  text: string
  truncated: boolean
}

export async function readTextAttachment(
  path: string,
  limit = ATTACHMENT_TEXT_LIMIT,
): Promise<AttachmentText> {
  // Opening a pipe would wait for ever.
  if (!(await stat(path)).isFile()) throw new Error('Could not read attachment.')
  const start = await readFilePrefix(path, MOST_BYTES_PER_CHARACTER * limit)
  return { text: start.slice(0, limit), truncated: start.length > limit }
}

/** The text that the Mac's search index holds. Empty where it has none, and on every other system. */
export async function readPdfAttachment(
  path: string,
  machine: Machine,
  limit = ATTACHMENT_TEXT_LIMIT,
): Promise<AttachmentText> {
  const { stdout, stdoutTruncated } = await runBufferedCommand(
    machine.program('/usr/bin/mdls'),
    ['-raw', '-name', 'kMDItemTextContent', path],
    { maxBytes: limit + 2048 },
  )
  const text = stdout.trim()
  if (!text || text === '(null)') return { text: '', truncated: false }
  return { text: text.slice(0, limit), truncated: stdoutTruncated || text.length > limit }
}
