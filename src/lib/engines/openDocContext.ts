import { keptInside } from '../base/text/markedData'
import { truncate } from '../base/text/plainText'
import { isEngineCommand } from './engineCommand'

const TAG = 'system-reminder'

/** Which document is open beside the chat, for an engine that can work on files here. Empty without one. */
export function openDocNote(path: string, { canEdit = true } = {}): string {
  const openDoc = path.trim()
  if (!openDoc) return ''
  const ability = canEdit ? 'read and edit' : 'read'
  return `<system-reminder>The user has "${keptInside(TAG, openDoc)}" open in the markdown editor beside this chat. You can ${ability} this file directly with your file tools.</system-reminder>`
}

/** For an engine that had `openDocNote`. */
export const CLOSED_DOC_NOTE =
  '<system-reminder>The user has closed the document beside this chat.</system-reminder>'

/** Puts the note before a message. */
export function withOpenDocContext(message: string, path: string, can?: { canEdit: boolean }): string {
  const note = isEngineCommand(message) ? '' : openDocNote(path, can)
  return note ? `${note}\n\n${message}` : message
}

const OPEN_DOC_CONTENT_MAX_CHARS = 24_000

/** The open document itself, for an engine that runs elsewhere. Empty when there is nothing to tell. */
export function openDocContent(
  path: string,
  content: string,
  { cap = OPEN_DOC_CONTENT_MAX_CHARS, canEdit = false } = {},
): string {
  const openDoc = path.trim()
  if (!openDoc || !content) return ''
  const shown = truncate(content, cap, `\n…[truncated ${content.length - cap} of ${content.length} chars]`)
  const ability = canEdit
    ? 'You can edit this file directly with your file tools — the user sees your edits live in the editor.'
    : 'You can discuss it and propose edits, but you cannot modify local files from here — put suggested changes in your reply.'
  return `<system-reminder>The user has "${keptInside(TAG, openDoc)}" open in the editor beside this chat. Its current content is below. ${ability}\n\n${keptInside(TAG, shown)}</system-reminder>`
}
