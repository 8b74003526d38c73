/** What the person has typed in this window and not yet sent. */
import { MINUTE_MS } from '../../../../lib/base/durations'
import type { UnsentWords } from '../../../../types'

export type Draft = UnsentWords

export const emptyDraft: Draft = { text: '', attachments: [] }

export const hasContent = ({ text, attachments }: Draft): boolean => text !== '' || attachments.length > 0

export function createDraftStore() {
  const drafts = new Map<string, Draft>()
  const listeners = new Map<string, Set<() => void>>()
  const followers = new Set<(key: string) => void>()

  /** Unlike `write`, doesn't tell the followers. */
  function show(key: string, draft: Draft): void {
    if (hasContent(draft)) drafts.set(key, draft)
    else drafts.delete(key)
    for (const listen of listeners.get(key) ?? []) listen()
    for (const listen of listeners.get(EVERY) ?? []) listen()
  }

  return {
    /** The same object until the draft changes. */
    read: (key: string): Draft => drafts.get(key) ?? emptyDraft,
    entries: (): [key: string, draft: Draft][] => [...drafts],
    show,

    write(key: string, draft: Draft): void {
      show(key, { ...draft, writtenAt: Date.now() - (Date.now() % MINUTE_MS) })
      for (const follow of followers) follow(key)
    },

    subscribe(key: string, listener: () => void): () => void {
      const own = listeners.get(key) ?? new Set()
      listeners.set(key, own.add(listener))
      return () => void own.delete(listener)
    },

    /** Hears of drafts written in this window. */
    follow(follower: (key: string) => void): void {
      followers.add(follower)
    },
  }
}

/** Subscribes to all drafts. */
export const EVERY = ''

/** Files are read anew when the message is sent. */
export const withoutContents = <Written extends Pick<Draft, 'attachments'>>(draft: Written): Written => ({
  ...draft,
  attachments: draft.attachments.map(({ path, name, mimeType, sizeBytes, source }) => ({
    path,
    name,
    mimeType,
    sizeBytes,
    source,
  })),
})
