/**
 * What the person has typed and not yet sent. It is kept in the page's storage, so that it outlives a reload; where that
 * fails, in memory.
 */
import { isRecord, jsonOf } from '../../../../lib/base/json/json'
import type { Attachment } from '../../../../types'

export interface Draft {
  text: string
  attachments: Attachment[]
}

export const emptyDraft: Draft = { text: '', attachments: [] }

export const hasContent = ({ text, attachments }: Draft): boolean => text !== '' || attachments.length > 0

export interface DraftStore {
  /** The very same as long as nobody has written it, in this window or in another. */
  read(key: string): Draft
  write(key: string, draft: Draft): void
  subscribe(key: string, listener: () => void): () => void
}

/** A page may be denied its storage, which throws when it is asked for. */
export function createDraftStore(storage: () => Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>) {
  const inMemory = new Map<string, Draft>()
  const listeners = new Map<string, Set<() => void>>()
  /** Drafts with the text under which they are stored. */
  const known = new Map<string, { stored: string; draft: Draft }>()

  function read(key: string): Draft {
    const remembered = inMemory.get(key)
    if (remembered || !key) return remembered ?? emptyDraft
    const stored = storedText(key)
    if (!stored) return emptyDraft
    const before = known.get(key)
    if (before?.stored === stored) return before.draft
    const draft = draftOf(stored)
    known.set(key, { stored, draft })
    return draft
  }

  function storedText(key: string): string | null {
    try {
      return storage().getItem(key)
    } catch {
      return null
    }
  }

  function write(key: string, draft: Draft): void {
    if (!key) return
    const stored = hasContent(draft) && JSON.stringify(withoutContents(draft))
    try {
      if (stored) {
        storage().setItem(key, stored)
        known.set(key, { stored, draft })
      } else {
        storage().removeItem(key)
        known.delete(key)
      }
      inMemory.delete(key)
    } catch {
      inMemory.set(key, draft)
    }
    for (const listen of listeners.get(key) ?? []) listen()
  }

  function subscribe(key: string, listener: () => void): () => void {
    const own = listeners.get(key) ?? new Set()
    listeners.set(key, own.add(listener))
    return () => {
      own.delete(listener)
      if (own.size === 0 && listeners.get(key) === own) listeners.delete(key)
    }
  }

  return { read, write, subscribe, inMemory: inMemory as ReadonlyMap<string, Draft> }
}

export function draftOf(stored: string): Draft {
  const draft = jsonOf(stored)
  const isDraft = isRecord(draft) && typeof draft.text === 'string' && Array.isArray(draft.attachments)
  return isDraft ? (draft as unknown as Draft) : emptyDraft
}

/** Files are read anew when the message is sent. */
export const withoutContents = (draft: Draft): Draft => ({
  ...draft,
  attachments: draft.attachments.map(({ path, name, mimeType, sizeBytes, source }) => ({
    path,
    name,
    mimeType,
    sizeBytes,
    source,
  })),
})
