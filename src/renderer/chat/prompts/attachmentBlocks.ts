import { markedData } from '../../../lib/base/text/markedData'
import type { Attachment } from '../../../types'

/** What an engine must know of the files that go with a message. */
export const attachmentsText = (attachments: readonly Attachment[]): string =>
  attachments.map(attachment => markedData('attachment', attachmentPromptBlock(attachment))).join('\n\n')

function attachmentPromptBlock(attachment: Attachment): string {
  const { name, path, mimeType, sizeBytes, error, text, truncated } = attachment
  const kind = attachment.kind ?? (mimeType?.startsWith('image/') ? 'image' : 'file')
  const facts = { kind, path, type: mimeType, size_bytes: sizeBytes, error }
  const content = text ? `content:\n${text}${truncated ? '\n[truncated]' : ''}` : UNREAD[kind]
  return [
    name && `[Attachment: ${name}]`,
    ...Object.entries(facts).map(([fact, value]) => value && `${fact}: ${value}`),
    content,
  ]
    .filter(Boolean)
    .join('\n')
}

const UNREAD: Record<string, string | undefined> = {
  pdf: 'content: [PDF text was not extractable locally; inspect the file path if this engine has local file tools.]',
  image:
    'content: [Image file attached by path; inspect visually if this engine supports local image/file tools.]',
}
