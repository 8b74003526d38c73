import type { MainBridge } from '../../../bridge/main'
import type { WindowChatOwnership } from '../../lib/chat/ownership/windowChatOwnership'
import type { PageMessage } from '../../lib/security/pages'
import { createWindowIdOf } from '../../lib/security/trustedSender'
import {
  closedConversation,
  type Desk,
  holdsEveryMessage,
  keepEarlierDeskMessages,
  keptDeskChatCopy,
  restoreKeptDeskChat,
} from '../../lib/threads/keptChats'
import type { ThreadNeighbours } from '../../lib/threads/neighbours'
import type { SavedThreads } from '../../lib/threads/threadStore'
import type { Message, Thread } from '../../types'

export interface KeptDeskChatsNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  threads: SavedThreads
  ownership: WindowChatOwnership
  neighbours: Pick<ThreadNeighbours, 'members'>
  now?: () => number
}

/**
 * A member's room and the desks of apps and features have one chat each. Before a window empties it for a new one,
 * the old one is kept here; a window that gets no answer must not empty anything.
 */
export function keptDeskChatsFeature({
  bridge,
  isTrustedSender,
  threads,
  ownership,
  neighbours,
  now = Date.now,
}: KeptDeskChatsNeeds): void {
  const windowIdOf = createWindowIdOf(isTrustedSender)

  bridge.handle('keepDeskChat', async ({ projectId, deskKey, messages }, message) => {
    ownership.assertEditor(windowIdOf(message), deskKey)
    const stored = await threads.readThreadAsync(projectId, deskKey, { strict: true })
    const desk: Desk = { ...stored, id: deskKey, projectId }
    const archiveId = desk.nuvroContext?.compactedArchiveId?.trim()
    const kept = archiveId ? await closeArchive(desk, archiveId, messages) : await keepCopy(desk, messages)
    return kept ? { ok: true, keptId: kept.id, title: kept.title } : { ok: true, keptId: null }
  })

  bridge.handle('restoreDeskChat', async ({ projectId, deskKey, keptId }, message) => {
    const windowId = windowIdOf(message)
    ownership.assertEditor(windowId, deskKey)
    const kept = await threads.readThreadAsync(projectId, keptId, { strict: true })
    if (kept?.nuvroContext?.keptFromDesk !== deskKey) throw new Error('That chat is no longer saved.')
    const restored = await threads.updateThreadFile(
      projectId,
      deskKey,
      stored => restoreKeptDeskChat(stored ?? { id: deskKey, projectId }, kept, now()),
      neighbours.members.mirrorMemberThreadBestEffort,
      () => ownership.assertEditor(windowId, deskKey),
    )
    if (!restored) throw new Error('Could not bring the chat back.')
    // A copy that stays does no harm.
    await deleteOnceRestored(restored, keptId).catch(() => {})
    return ownership.observe(windowId, restored)
  })

  /** A compaction may have added to the kept chat since it was read: those messages are nowhere else. */
  const deleteOnceRestored = (room: Thread, keptId: string) =>
    threads.deleteThreadFile(room.projectId, keptId, async () => {
      const kept = await threads.readThreadAsync(room.projectId, keptId, { strict: true })
      if (kept && !holdsEveryMessage(room, kept.messages)) throw new Error('The kept chat has grown.')
    })

  /** The first part of this conversation has left the room before; the rest follows it. */
  async function closeArchive(desk: Desk, archiveId: string, shown: readonly Message[]): Promise<Thread> {
    const { projectId } = desk
    const rest = closedConversation(desk, shown)
    const archive = await threads.updateThreadFile(projectId, archiveId, stored =>
      keepEarlierDeskMessages(stored, desk, rest, { id: archiveId, nowMs: now() }),
    )
    if (!archive) throw new Error('Could not save the previous chat.')
    // The new conversation gets an archive of its own.
    await threads.updateThreadFile(projectId, desk.id, stored => {
      const { compactedArchiveId: _, ...nuvroContext } = stored?.nuvroContext ?? {}
      return stored && { ...stored, nuvroContext }
    })
    return archive
  }

  /** Null when there was nothing worth keeping. */
  async function keepCopy(desk: Desk, shown: readonly Message[]): Promise<Thread | null> {
    const copy = keptDeskChatCopy(desk, shown, now())
    const written = copy && (await threads.updateThreadFile(copy.projectId, copy.id, () => copy))
    if (copy && !written) throw new Error('Could not save the previous chat.')
    return written
  }
}
