import type { Attachment } from '../../../../types'

/** The person's words with what an engine must know of the files that go with them. The words come last. */
export function withAttachments(text: string, attachments: readonly Attachment[]): string {
  if (attachments.length === 0) return text
  return `${attachments.map(attachmentPromptBlock).join('\n\n')}\n\n---\n\n${text}`
}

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
