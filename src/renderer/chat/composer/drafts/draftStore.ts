/**
 * What the person has typed and not yet sent. It is kept in the page's storage, so that it outlives a reload; where that
 * fails, in memory.
 */
import { isRecord, jsonOf } from '../../../../lib/core/json'
import type { Attachment } from '../../../../types'

export interface Draft {
  text: string
  attachments: Attachment[]
}

export const emptyDraft: Draft = { text: '', attachments: [] }

export const hasContent = ({ text, attachments }: Draft): boolean => text !== '' || attachments.length > 0

export type DraftStore = ReturnType<typeof createDraftStore>

/** A page may be denied its storage, which throws when it is asked for. */
export function createDraftStore(storage: () => Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>) {
  const inMemory = new Map<string, Draft>()
  const listeners = new Map<string, Set<() => void>>()
  const versions = new Map<string, number>()

  function read(key: string): Draft {
    const remembered = inMemory.get(key)
    if (remembered || !key) return remembered ?? emptyDraft
    try {
      const stored = jsonOf(storage().getItem(key) ?? '')
      const isDraft = isRecord(stored) && typeof stored.text === 'string' && Array.isArray(stored.attachments)
      return isDraft ? (stored as unknown as Draft) : emptyDraft
    } catch {
      return emptyDraft
    }
  }

  function write(key: string, draft: Draft): void {
    if (!key) return
    try {
      if (hasContent(draft)) storage().setItem(key, JSON.stringify(withoutContents(draft)))
      else storage().removeItem(key)
      inMemory.delete(key)
    } catch {
      inMemory.set(key, draft)
    }
    tell(key)
  }

  function tell(key: string): void {
    if (!listeners.has(key)) return
    versions.set(key, versionOf(key) + 1)
    for (const listen of listeners.get(key) ?? []) listen()
  }

  const versionOf = (key: string) => versions.get(key) ?? 0

  function subscribe(key: string, listener: () => void): () => void {
    const own = listeners.get(key) ?? new Set()
    listeners.set(key, own.add(listener))
    return () => {
      own.delete(listener)
      if (own.size > 0 || listeners.get(key) !== own) return
      listeners.delete(key)
      versions.delete(key)
    }
  }

  return { read, write, subscribe, tell, versionOf, inMemory: inMemory as ReadonlyMap<string, Draft> }
}

/** Files are read anew when the message is sent. */
const withoutContents = (draft: Draft): Draft => ({
  ...draft,
  attachments: draft.attachments.map(({ path, name, mimeType, sizeBytes, source }) => ({
    path,
    name,
    mimeType,
    sizeBytes,
    source,
  })),
})
