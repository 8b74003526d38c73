/** Puts in front of a message which document is open beside the chat, for an engine that can work on files here. */
export function withOpenDocContext(message: string, path: string): string {
  const openDoc = path.trim()
  if (!openDoc) return message
  return `<system-reminder>The user has "${keptInside(openDoc)}" open in the markdown editor beside this chat. You can read and edit this file directly with your file tools.</system-reminder>\n\n${message}`
}

const OPEN_DOC_CONTENT_MAX_CHARS = 24_000

/** Puts the open document itself in front of a message, for an engine that runs elsewhere. */
export function withOpenDocContentContext(
  message: string,
  path: string,
  content: string,
  { cap = OPEN_DOC_CONTENT_MAX_CHARS, canEdit = false } = {},
): string {
  const openDoc = path.trim()
  if (!openDoc || !content) return message
  const cut = content.length - cap
  const shown = cut > 0 ? `${content.slice(0, cap)}\n…[truncated ${cut} of ${content.length} chars]` : content
  const ability = canEdit
    ? 'You can edit this file directly with your file tools — the user sees your edits live in the editor.'
    : 'You can discuss it and propose edits, but you cannot modify local files from here — put suggested changes in your reply.'
  return `<system-reminder>The user has "${keptInside(openDoc)}" open in the editor beside this chat. Its current content is below. ${ability}\n\n${keptInside(shown)}</system-reminder>\n\n${message}`
}

/** A document that holds the closing tag could go on as if the person had written the rest. */
const keptInside = (text: string) => text.replace(/<(?=\/system-reminder\s*>)/gi, '&lt;')
