/** As much of a file's text as a prompt takes. */
import { stat } from 'node:fs/promises'
import { readFileStart } from '../../base/files/readFilePrefix'
import type { Machine } from '../../base/machine'
import { javaScriptArguments } from '../../base/process/runAppleScript'
import { runBufferedCommand } from '../../base/process/runBufferedCommand'
import { legibleText } from '../../base/text/legibleText'
import { cutText } from '../../base/text/plainText'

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
  const start = legibleText(await readFileStart(path, MOST_BYTES_PER_CHARACTER * limit))
  return { text: cutText(start, limit), truncated: start.length > limit }
}

/**
 * macOS reads a PDF itself, page by page, so that a long book costs no more than its start. The search index has the
 * text too, but gives it to nobody.
 */
const READ_PDF = `
ObjC.import('Quartz')
function run([path, limit]) {
  const file = $.PDFDocument.alloc.initWithURL($.NSURL.fileURLWithPath(path))
  if (file.isNil()) return ''
  let text = ''
  for (let page = 0; page < file.pageCount && text.length <= limit; page++)
    text += (file.pageAtIndex(page).string.js || '') + '\\n'
  return text.trim().slice(0, Number(limit) + 1)
}`

/** Empty for a file without text, such as a scan, and on every system but a Mac. */
export async function readPdfAttachment(
  path: string,
  machine: Machine,
  limit = ATTACHMENT_TEXT_LIMIT,
): Promise<AttachmentText> {
  if (machine.platform !== 'darwin') return { text: '', truncated: false }
  const { stdout } = await runBufferedCommand(
    machine.program('osascript'),
    javaScriptArguments(READ_PDF, [path, String(limit)]),
    { maxBytes: MOST_BYTES_PER_CHARACTER * (limit + 2) },
  )
  const text = stdout.trim()
  return { text: cutText(text, limit), truncated: text.length > limit }
}
