/** The four ways to change a file. Each is decided in full before a byte is written. */
import { appendFile, mkdir, readFile, stat, truncate, unlink } from 'node:fs/promises'
import { dirname } from 'node:path'
import { ifMissing } from '../../../base/errors'
import { replaceBytes } from '../../../base/files/changeText'
import { utf8Text } from '../../../base/files/utf8Text'
import { type Fields, listOf, recordOf } from '../../../base/json/fields'
import { isMarkdownPath } from '../../../docs/markdownPath'
import type { MarkdownStore } from '../../../docs/versions/markdownStore'
import { textArgument } from '../toolArguments'

export interface Change {
  after: string
  /** What the model is told besides the diff. */
  facts?: Fields
  /** When only this is to be added, the file's bytes stay as they are, whatever their encoding. */
  appended?: string
}

/** `path` is the file as the model named it. */
type Decide = (bytes: Buffer | undefined, args: Fields, path: string) => Change

export const CHANGES = {
  write: (_bytes, { content }) => ({ after: textArgument(content) }),

  append(bytes, { content }) {
    const appended = textArgument(content)
    return { after: textIn(bytes) + appended, appended }
  },

  edit(bytes, { find, replace }, path) {
    const before = editableText(bytes, path)
    if (!textArgument(find)) throw new Error('edit requires find')
    return { after: replaceFirst(before, find, replace, 'find text not found') }
  },

  multi_edit(bytes, args, path) {
    const edits = listOf(args.edits).map(recordOf)
    if (edits.length === 0) throw new Error('multi_edit requires edits array')
    const after = edits.reduce(
      (text: string, { old_string, new_string, find, replace }, index) =>
        replaceFirst(
          text,
          find ?? old_string,
          replace ?? new_string,
          `multi_edit[${index}] find text not found`,
        ),
      editableText(bytes, path),
    )
    return { after, facts: { edits_applied: edits.length } }
  },
} satisfies Record<string, Decide>

/**
 * Writes what `decide` makes of the file, and answers it with the text before. The person may be writing in the same file:
 * when they were faster, it is decided anew.
 */
export async function changeFile(
  file: string,
  decide: (bytes: Buffer | undefined) => Promise<Change>,
  changeMarkdown: MarkdownStore['changeMarkdown'],
): Promise<Change & { before: string }> {
  let made = { before: '', after: '' } as Change & { before: string }
  async function decideFor(bytes: Buffer | undefined) {
    made = { before: textIn(bytes), ...(await decide(bytes)) }
    return made
  }
  // In another encoding the person can only look at a document, so nothing of theirs can come between.
  const isDocument =
    isMarkdownPath(file) && utf8Text((await readFile(file).catch(ifMissing)) ?? Buffer.of()) !== undefined
  if (isDocument)
    await changeMarkdown(
      file,
      async text => (await decideFor(text === undefined ? text : Buffer.from(text))).after,
    )
  else
    await replaceBytes(file, async bytes => {
      const { after, appended } = await decideFor(bytes)
      await mkdir(dirname(file), { recursive: true })
      if (appended === undefined) return after
      await appendWhole(file, appended)
    })
  return made
}

/** A disk that fills up takes the first bytes, and the model would add them again. */
async function appendWhole(file: string, text: string): Promise<void> {
  const size = (await stat(file).catch(ifMissing))?.size
  try {
    await appendFile(file, text)
  } catch (error) {
    // A failed undo isn't told.
    await (size === undefined ? unlink(file) : truncate(file, size)).catch(() => {})
    throw error
  }
}

const textIn = (bytes: Buffer | undefined): string => bytes?.toString() ?? ''

function editableText(bytes: Buffer | undefined, path: string): string {
  if (!bytes) throw new Error(`ENOENT: no such file or directory, open '${path}'`)
  const text = utf8Text(bytes)
  if (text === undefined) throw new Error(`Not valid UTF-8 text, so an edit would damage it: ${path}`)
  return text
}

function replaceFirst(text: string, find: unknown, replacement: unknown, whenAbsent: string): string {
  const wanted = textArgument(find)
  if (!wanted || !text.includes(wanted)) throw new Error(whenAbsent)
  // As a function, so that dollar signs mean nothing.
  return text.replace(wanted, () => textArgument(replacement))
}
