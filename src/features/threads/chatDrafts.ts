/** Drafts of chats for the windows: each hands over what it has, and hears what the others have changed. */
import type { MainBridge } from '../../../bridge/main'
import { hasText } from '../../lib/base/json/fields'
import type { Page, PageMessage } from '../../lib/security/pages'
import { createWindowIdOf } from '../../lib/security/trustedSender'
import type { ChatDrafts } from '../../lib/threads/drafts/chatDrafts'
import { draftOf } from '../../lib/threads/drafts/draftFiles'
import { draftKeyOf } from '../../lib/threads/drafts/draftKey'
import type { ThreadStore } from '../../lib/threads/threadStore'

export interface ChatDraftsFeatureNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  drafts: ChatDrafts
  threads: Pick<ThreadStore, 'wasDeleted'>
  /** Those of the open windows. */
  pages: () => readonly Page[]
}

export function chatDraftsFeature({
  bridge,
  isTrustedSender,
  drafts,
  threads,
  pages,
}: ChatDraftsFeatureNeeds) {
  const windowIdOf = createWindowIdOf(isTrustedSender)

  bridge.handle('listChatDrafts', (_nothing, message) => {
    windowIdOf(message)
    return drafts.list()
  })

  bridge.handle('keepChatDraft', async (payload, message) => {
    const windowId = windowIdOf(message)
    const draft = draftOf(payload)
    if (!draft) throw new Error('Invalid draft.')
    const { turn = payload.turn === null ? null : undefined } = draft
    // The chat may be deleted by now.
    if (turn && threads.wasDeleted({ ...turn, id: turn.threadId, createdAt: turn.startedAt ?? 0 })) return
    const change = { ...draft, turn }
    bridge.push(
      pages().filter(({ id }) => id !== windowId),
      'onChatDraft',
      change,
    )
    await drafts.keep(change, windowId)
  })

  bridge.handle('takeCutOffTurns', (payload, message) =>
    drafts.takeTurns(windowIdOf(message), hasText(payload?.key) ? payload.key : undefined),
  )

  return {
    /** The chat is being deleted. */
    async deleteDraft(projectId: string, threadId: string): Promise<void> {
      const key = draftKeyOf(projectId, threadId)
      await drafts.remove(key)
      bridge.push(pages(), 'onChatDraft', { key, unsent: { text: '', attachments: [] }, queued: [] })
    },
  }
}
