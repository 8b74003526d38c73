import type { Attachment } from '../../../../types'

/** The person's words with what an engine must know of the files that go with them. The words come last. */
export function withAttachments(text: string, attachments: readonly Attachment[]): string {
  if (attachments.length === 0) return text
  return `${attachments.map(attachmentPromptBlock).join('\n\n')}\n\n---\n\n${text}`
}

/** The person must see which of their files the engine never got, such as one that may hold keys. */
export const withLeftOutMarked = (given: readonly Attachment[], ready: readonly Attachment[]): Attachment[] =>
  given.map(file =>
    ready.some(({ path, convertedFrom }) => file.path === (convertedFrom ?? path))
      ? file
      : { ...file, error: 'Not sent: Nuvro may not read this file.' },
  )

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
