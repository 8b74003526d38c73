/** The files that the person brings into a turn. The model runs elsewhere: it is told of them, and sent the pictures. */
import { readFile, stat } from 'node:fs/promises'
import { basename, isAbsolute, resolve } from 'node:path'
import type { Nuvro2AttachmentMetadata } from '../../../types'
import { recordOf, textOf } from '../../base/json/fields'
import { collapseSpaces } from '../../base/text/plainText'
import { attachmentKind, attachmentMimeType } from '../../chat/attachments/attachmentTypes'

/** The backend drops what is much larger. */
const NUVRO2_INLINE_IMAGE_MAX_BYTES = 5 * 1024 * 1024

/** Null for anything but the absolute path of a file that is there. */
export async function validateNuvro2Attachment(given: unknown): Promise<Nuvro2AttachmentMetadata | null> {
  const attachment = recordOf(given)
  // Blanks within a path are part of the name: screenshots of the Mac have a narrow one.
  const named = textOf(attachment.path).trim()
  if (!isAbsolute(named)) return null
  const path = resolve(named)
  const found = await stat(path).catch(() => null)
  if (!found?.isFile()) return null
  const mimeType = collapseSpaces(attachment.mimeType) || attachmentMimeType(path)
  return {
    path,
    name: collapseSpaces(attachment.name) || collapseSpaces(basename(path)),
    kind:
      (collapseSpaces(attachment.kind) as Nuvro2AttachmentMetadata['kind']) || attachmentKind(mimeType, path),
    mimeType,
    sizeBytes: found.size,
  }
}

export function buildNuvro2AttachmentContextBlock(attachments: readonly Nuvro2AttachmentMetadata[]): string {
  if (attachments.length === 0) return ''
  return [
    '<system-reminder>Nuvro 2 attachment manifest for this user turn:',
    'These files are readable with local file tools by exact absolute path, even when outside the workspace. Use read/search on the path if content is needed; do not say no document was provided.',
    ...attachments.map((attachment, index) => `Attachment ${index + 1}: ${describeFile(attachment)}`),
    '</system-reminder>',
  ].join('\n')
}

/** One line, whatever the file is called. */
export function describeFile({ name, kind, mimeType, sizeBytes, path }: Nuvro2AttachmentMetadata): string {
  const quoted = (text: string) => JSON.stringify(collapseSpaces(text))
  const size = sizeBytes ?? 'unknown'
  return `name=${quoted(name)}; kind=${quoted(kind)}; mime=${quoted(mimeType)}; size_bytes=${size}; path=${JSON.stringify(path)}`
}

export async function nuvro2InlineImageAttachments(attachments: readonly Nuvro2AttachmentMetadata[]) {
  const pictures = []
  for (const { path, name, mimeType, sizeBytes = 0 } of attachments) {
    const type = mimeType.toLowerCase()
    if (!type.startsWith('image/') || type === 'image/heic' || sizeBytes > NUVRO2_INLINE_IMAGE_MAX_BYTES)
      continue
    // The manifest still names a picture that can't be read now.
    const bytes = await readFile(path).catch(() => null)
    if (!bytes?.length) continue
    const base64 = bytes.toString('base64')
    pictures.push({
      path,
      name,
      kind: 'image',
      mime_type: type,
      media_type: type,
      size_bytes: bytes.length,
      base64,
    })
  }
  return pictures
}
