/**
 * Drafts in the chats of members. Such a chat isn't saved before its first message, so its draft is all there is of it:
 * the lists of chats show it, in every window and after a restart.
 */
import { useMemo, useSyncExternalStore } from 'react'
import { decodedPart } from '../../../../lib/base/text/webAddress'

import { windowStorage } from '../../../windowStorage'

import { createDraftStore, type Draft, type DraftStore, hasContent } from './draftStore'

export interface MemberIdeaDraft {
  memberSlug: string
  threadId: string
  updatedAt: number
}

const PREFIX = 'tarquen.ideaDraft.v1:'
const UPDATED = '/updated'
const REFRESH_MS = 60_000
/** Stands for all drafts, for who lists them. */
const LIST = 'list'
const listListeners = new Set<() => void>()
let listVersion = 0

const store = createDraftStore(() => localStorage)
export const ideaDrafts: DraftStore = { ...store, write: writeIdeaDraft }

/** Empty for anything but a member's chat: then nothing is stored. */
export function ideaDraftKey(scopeA: string, scopeB: string, memberSlug: string, threadId: string): string {
  const parts = [scopeA, scopeB, memberSlug, threadId]
  if (parts.includes('') || !threadId.startsWith('t_member_')) return ''
  return PREFIX + parts.map(encodeURIComponent).join('/')
}

export function writeIdeaDraft(key: string, draft: Draft, now = Date.now()): void {
  if (!key) return
  const hadContent = hasContent(store.read(key))
  const isRefreshed = noteTime(key, hasContent(draft), now)
  store.write(key, draft)
  if (!isRefreshed && hadContent === hasContent(draft)) return
  listVersion++
  for (const listen of listListeners) listen()
}

/** The key "list" hears when a draft has come, gone, or been worked on. */
export function subscribeIdeaDraft(key: string, listener: () => void): () => void {
  if (key !== LIST) return store.subscribe(key, listener)
  listListeners.add(listener)
  return () => {
    listListeners.delete(listener)
  }
}

/** Notes once a minute when the draft was changed. */
function noteTime(key: string, isThere: boolean, now: number): boolean {
  try {
    const noted = Number(localStorage.getItem(key + UPDATED) ?? Number.NaN)
    if (!isThere) localStorage.removeItem(key + UPDATED)
    else if (!(now - noted < REFRESH_MS)) {
      localStorage.setItem(key + UPDATED, String(now))
      return true
    }
  } catch {
    // The draft itself is kept in memory then.
  }
  return false
}

/** The drafts under two scope parts, for the lists that show them as chats. */
export function useMemberIdeaDrafts(scopeA: string, scopeB: string): MemberIdeaDraft[] {
  const version = useSyncExternalStore(subscribeList, () => listVersion)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the version says when to read again
  return useMemo(() => memberIdeaDrafts(scopeA, scopeB), [scopeA, scopeB, version])
}

const subscribeList = (listen: () => void) => subscribeIdeaDraft(LIST, listen)

export function memberIdeaDrafts(scopeA: string, scopeB: string): MemberIdeaDraft[] {
  const prefix = `${PREFIX}${encodeURIComponent(scopeA)}/${encodeURIComponent(scopeB)}/`
  const keys = new Set([...store.inMemory.keys(), ...windowStorage.keys()])
  return [...keys]
    .filter(key => key.startsWith(prefix) && !key.endsWith(UPDATED) && hasContent(store.read(key)))
    .flatMap(key => {
      // Somebody else's key may be written otherwise.
      const [memberSlug = '', threadId = ''] = key.slice(prefix.length).split('/').map(decodedPart)
      return threadId.startsWith('t_member_') ? [{ memberSlug, threadId, updatedAt: timeOf(key) }] : []
    })
}

function timeOf(key: string): number {
  try {
    return Number(localStorage.getItem(key + UPDATED)) || 0
  } catch {
    return 0
  }
}
