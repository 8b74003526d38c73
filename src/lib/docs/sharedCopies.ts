/**
 * Copies of our texts that others can edit: a page on the web, a file in a business's workspace. Such a copy is replaced
 * only if it is the one last seen here, or if the person has agreed to lose that very text. The document's version
 * history keeps it then.
 */
import { sha256 } from '../base/sha256'
import type { LinkFile } from './linkFile'

export type SharedCopies = ReturnType<typeof createSharedCopies>

export interface Replacement {
  /** Names the copy among all others. */
  copy: string
  theirs: string
  ours: unknown
  /** The text that the person agreed to replace, as `unseenText` has named it. */
  agreedTo: unknown
  /** The document whose history keeps what is replaced. */
  path: string
  /** For a copy that has no note yet. */
  isKnown?: boolean
}

export interface SharedCopiesNeeds {
  seen: LinkFile
  keepDraft: (path: string, text: string) => Promise<void>
}

export function createSharedCopies({ seen, keepDraft }: SharedCopiesNeeds) {
  return {
    /** A name for the text that would be lost unseen. Undefined when the copy may be replaced. */
    async unseenText(replacement: Replacement): Promise<string | undefined> {
      const { copy, theirs, ours, agreedTo, path, isKnown = false } = replacement
      const text = sha256(theirs)
      const { text: lastSeen } = await seen.read(copy)
      if (theirs === ours || (lastSeen ? lastSeen === text : isKnown)) return
      if (agreedTo !== text) return text
      await keepDraft(path, theirs)
    },

    /** Without the note, the next replacement asks once too often. */
    noteSeen: (copy: string, text: unknown): Promise<void> =>
      seen
        .write(copy, typeof text === 'string' ? { text: sha256(text) } : undefined)
        .then(() => {})
        .catch(() => {}),
  }
}
