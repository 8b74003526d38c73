/** The four ways to change a file. Each is decided in full before a byte is written. */
import { isUtf8 } from 'node:buffer'
import { access, appendFile, constants, mkdir, readFile, stat, truncate, unlink } from 'node:fs/promises'
import { dirname } from 'node:path'
import { ifMissing } from '../../../base/errors'
import { readTextOrEmpty } from '../../../base/files/fileProbes'
import { writeFileAtomic } from '../../../base/files/writeFileAtomic'
import { type Fields, listOf, recordOf } from '../../../base/json/fields'
import { textArgument } from '../toolArguments'

export interface Change {
  before: string
  after: string
  /** What the model is told besides the diff. */
  facts?: Fields
  /** When only this is to be added, the file's bytes stay as they are, whatever their encoding. */
  appended?: string
}

/** `path` is the file as the model named it. */
type Plan = (file: string, args: Fields, path: string) => Promise<Change>

export const CHANGES = {
  write: async (file, { content }) => ({ before: await readTextOrEmpty(file), after: textArgument(content) }),

  async append(file, { content }) {
    const [before, appended] = [await readTextOrEmpty(file), textArgument(content)]
    return { before, after: before + appended, appended }
  },

  async edit(file, { find, replace }, path) {
    const before = await editableText(file, path)
    if (!textArgument(find)) throw new Error('edit requires find')
    return { before, after: replaceFirst(before, find, replace, 'find text not found') }
  },

  async multi_edit(file, args, path) {
    const edits = listOf(args.edits).map(recordOf)
    if (edits.length === 0) throw new Error('multi_edit requires edits array')
    const before = await editableText(file, path)
    const after = edits.reduce(
      (text: string, { old_string, new_string, find, replace }, index) =>
        replaceFirst(
          text,
          find ?? old_string,
          replace ?? new_string,
          `multi_edit[${index}] find text not found`,
        ),
      before,
    )
    return { before, after, facts: { edits_applied: edits.length } }
  },
} satisfies Record<string, Plan>

/** A file is replaced by a rename, which would also replace a pipe, or a file that is locked against writing. */
export async function assertChangeable(file: string, path: string): Promise<void> {
  const entry = await stat(file).catch(ifMissing)
  if (!entry) return
  if (!entry.isFile()) throw new Error(`Not a file: ${path}`)
  await access(file, constants.W_OK)
}

export async function applyChange(file: string, { after, appended }: Change): Promise<void> {
  await mkdir(dirname(file), { recursive: true })
  await (appended === undefined ? writeFileAtomic(file, after) : appendWhole(file, appended))
}

/** A disk that fills up takes the first bytes, and the model would add them again. */
async function appendWhole(file: string, text: string): Promise<void> {
  const size = (await stat(file).catch(ifMissing))?.size
  try {
    await appendFile(file, text)
  } catch (error) {
    // It is the first failure that counts.
    await (size === undefined ? unlink(file) : truncate(file, size)).catch(() => {})
    throw error
  }
}

async function editableText(file: string, path: string): Promise<string> {
  const bytes = await readFile(file)
  if (!isUtf8(bytes)) throw new Error(`Not valid UTF-8 text, so an edit would damage it: ${path}`)
  return bytes.toString()
}

function replaceFirst(text: string, find: unknown, replacement: unknown, whenAbsent: string): string {
  const wanted = textArgument(find)
  if (!wanted || !text.includes(wanted)) throw new Error(whenAbsent)
  // As a function, so that dollar signs mean nothing.
  return text.replace(wanted, () => textArgument(replacement))
}
