/**
 * Drafts of ordinary chats. Each window has its own, in the storage of its session, which is there at once. A copy lies
 * in the storage of all windows, under the identity with which this one comes back after a restart.
 */
import type { Bridge } from '../../../../../bridge/page'
import { DAY_MS } from '../../../../lib/base/durations'
import { numberOf, recordOf, textOf } from '../../../../lib/base/json/fields'
import { jsonOf } from '../../../../lib/base/json/json'
import { windowStorage } from '../../../windowStorage'
import { createDraftStore, draftOf, hasContent } from './draftStore'

const DRAFT = 'tarquen.chatDraft.v1:'
const COPY = 'tarquen.chatDraftCopy.v1:'
/** Nobody asks for the copies of a window that was closed. */
const COPY_KEPT_MS = 30 * DAY_MS
/** The shared storage is small, and a pasted log must not crowd out what others keep there. */
const LONGEST_COPY = 200_000

/** What the keys of this window's copies begin with, once it knows who it is. */
let ownCopies: string | undefined

const storage = {
  getItem: (key: string) => sessionStorage.getItem(key),
  setItem(key: string, draft: string) {
    copy(key, draft)
    sessionStorage.setItem(key, draft)
  },
  removeItem(key: string) {
    copy(key, null)
    sessionStorage.removeItem(key)
  },
}

export const chatDrafts = createDraftStore(() => storage)

/** The key ends in ":" as long as the chat doesn't exist. */
export const chatDraftKey = (conversationKey: string): string => `${DRAFT}${conversationKey}`

/** Brings back what was unsent when the application ended. What the person has typed since comes first. */
export async function restoreChatDrafts(bridge: Pick<Bridge, 'getWindowDraftOwner'>): Promise<void> {
  const owner = await bridge.getWindowDraftOwner()
  if (!owner) return
  ownCopies = `${COPY}${owner}/`
  for (const key of Object.keys(sessionStorage)) if (key.startsWith(DRAFT)) copy(key, storage.getItem(key))
  for (const copyKey of Object.keys(localStorage).filter(key => key.startsWith(COPY))) {
    const { draft, savedAt } = recordOf(jsonOf(windowStorage.read(copyKey) ?? ''))
    if (copyKey.startsWith(ownCopies)) {
      const key = copyKey.slice(ownCopies.length)
      if (!hasContent(chatDrafts.read(key))) chatDrafts.write(key, draftOf(textOf(draft)))
    } else if (Date.now() - (numberOf(savedAt) ?? 0) > COPY_KEPT_MS) windowStorage.remove(copyKey)
  }
}

function copy(key: string, draft: string | null): void {
  if (!ownCopies) return
  if (draft === null || draft.length > LONGEST_COPY) windowStorage.remove(ownCopies + key)
  else windowStorage.write(ownCopies + key, JSON.stringify({ draft, savedAt: Date.now() }))
}
