/** The document that is open beside the chat: its text, or a note on why the model doesn't get it. */
import { readFile } from 'node:fs/promises'
import { basename } from 'node:path'
import type { Nuvro2AttachmentMetadata } from '../../../types'
import { messageOf } from '../../base/errors'
import { pathIsUnder } from '../../base/files/pathIsUnder'
import { sanitizeJsonText } from '../../base/json/sanitizeJsonText'
import type { Machine } from '../../base/machine'
import { collapseSpaces } from '../../base/text/plainText'
import { readPdfAttachment } from '../../chat/attachments/attachmentText'
import { attachmentKind, attachmentMimeType } from '../../chat/attachments/attachmentTypes'
import { openDocContent } from '../../engines/openDocContext'
import { describeFile, validateNuvro2Attachment } from './attachments'

const OPEN_DOC_PDF_TEXT_LIMIT = 12_000
const PDF_CUT = `\n[PDF text excerpt truncated at ${OPEN_DOC_PDF_TEXT_LIMIT} chars]`
const ROOM_FOR_PDF_CUT = 80

export interface OpenDocumentNeeds {
  machine: Machine
  isPathReadableAsync: (path: string) => Promise<boolean>
}

/** `readable` is the document's path when the turn's tools may read it. They write only inside `editableFolder`. */
export async function describeOpenDocument(
  { path: named, editableFolder }: { path: string; editableFolder?: string },
  { machine, isPathReadableAsync }: OpenDocumentNeeds,
): Promise<{ block: string; readable?: string }> {
  const described = buildNuvro2OpenDocMetadataContext
  const file = await validateNuvro2Attachment({ path: named })
  if (!file || !(await isPathReadableAsync(file.path))) {
    const error = file
      ? 'path not allowed'
      : 'The open document path was not an absolute path to an existing file'
    return { block: described(byNameAlone(file?.path ?? named), { error }) }
  }

  const { path, kind } = file
  const canEdit = editableFolder !== undefined && pathIsUnder(path, editableFolder)
  const inlined = (content: string, cap?: number) => openDocContent(path, content, { cap, canEdit })

  async function blockOf(document: Nuvro2AttachmentMetadata): Promise<string> {
    if (kind === 'text') return inlined(await readFile(path, 'utf8'))
    if (kind !== 'pdf') return described(document)
    const { text, truncated } = await readPdfAttachment(path, machine, OPEN_DOC_PDF_TEXT_LIMIT)
    if (text) return inlined(truncated ? text + PDF_CUT : text, OPEN_DOC_PDF_TEXT_LIMIT + ROOM_FOR_PDF_CUT)
    return described(document, {
      note: 'PDF text extraction returned no text; view via file tools using this exact path.',
    })
  }

  const block = await blockOf(file).catch(error =>
    described(file, { error: `Could not read open document at send time: ${messageOf(error)}` }),
  )
  // A cut may have fallen into a character.
  return { block: sanitizeJsonText(block), readable: path }
}

type About = { error?: string; note?: string }

function buildNuvro2OpenDocMetadataContext(file: Nuvro2AttachmentMetadata, { error, note }: About = {}) {
  const about = error
    ? `Read note: ${collapseSpaces(error)}.`
    : (note ?? 'Content is not inlined; view via file tools using this exact path.')
  return `<system-reminder>Open document beside this chat: ${describeFile(file)}. ${about} </system-reminder>`
}

const byNameAlone = (path: string): Nuvro2AttachmentMetadata => ({
  path,
  name: basename(path) || 'open document',
  mimeType: attachmentMimeType(path),
  kind: attachmentKind(undefined, path),
})
