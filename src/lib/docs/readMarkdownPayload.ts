import { readFile, stat } from 'node:fs/promises'
import { resolve } from 'node:path'
import type { OpenedMarkdown } from '../../types'
import { ifMissing } from '../base/errors'
import { documentText } from './documentText'
import { MARKDOWN_MAX_BYTES, MARKDOWN_TOO_LARGE } from './markdownPath'

/** A document as a window gets it. What this throws can be told to the person. */
export async function readMarkdownPayload(file: string): Promise<OpenedMarkdown> {
  const path = resolve(file)
  const found = await stat(path).catch(ifMissing)
  if (!found) throw new Error('file not found')
  if (!found.isFile()) throw new Error('not a file')
  if (found.size > MARKDOWN_MAX_BYTES) throw new Error(MARKDOWN_TOO_LARGE)
  return { path, ...documentText(await readFile(path)), mtimeMs: found.mtimeMs }
}
