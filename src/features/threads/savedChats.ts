/**
 * Saved chats for the windows: each holds the live copy of its chats and saves what it has changed of them, while the
 * main process adds messages of its own. Whatever a save has to respect is looked up in the very step that writes the file.
 */
import type { MainBridge } from '../../../bridge/main'
import type { createChatBroadcast } from '../../lib/application/requests/chatBroadcast'
import { ignoreFailure } from '../../lib/base/async/outcomes'
import { digestInSteps } from '../../lib/chat/ownership/chatFingerprint'
import type { WindowChatOwnership } from '../../lib/chat/ownership/windowChatOwnership'
import { CHAT_DELETED, OTHER_START } from '../../lib/chat/sharedTexts'
import type { PageMessage } from '../../lib/security/pages'
import { createWindowIdOf } from '../../lib/security/trustedSender'
import { createChatSender } from '../../lib/threads/chatParts'
import { earlierMessagesPage } from '../../lib/threads/keptChats'
import { createListSender } from '../../lib/threads/listChanges'
import {
  hasNewCompletedTurn,
  hasOtherEngine,
  isGreetingOnlyThreadShrink,
  keepArchived,
} from '../../lib/threads/memberRooms'
import {
  isAmbientOwnedMessage,
  isTaskUpdateMessage,
  mergeAmbientCardMessages,
  upsertMessageIntoThread,
} from '../../lib/threads/mergeMessages'
import { mergeStoredMemberCompaction } from '../../lib/threads/mergeRoom'
import type { ThreadNeighbours } from '../../lib/threads/neighbours'
import type { ThreadUpdate } from '../../lib/threads/threadFiles'
import { threadOf } from '../../lib/threads/threadRecord'
import type { SavedThreads } from '../../lib/threads/threadStore'
import { threadSummaryForEvent } from '../../lib/threads/threadSummaryForEvent'
import type { Message, SavedThread, Thread, ThreadSave, ThreadSummary } from '../../types'

/** As many chats as a tall window lists. */
const SCREENFUL = 40

export interface SavedChatsNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  threads: SavedThreads
  ownership: WindowChatOwnership
  broadcastChatEvent: ReturnType<typeof createChatBroadcast>
  neighbours: Pick<ThreadNeighbours, 'projects' | 'members' | 'codex'>
  now?: () => number
}

export function savedChatsFeature({
  bridge,
  isTrustedSender,
  threads,
  ownership,
  broadcastChatEvent,
  neighbours,
  now = Date.now,
}: SavedChatsNeeds): void {
  const windowIdOf = createWindowIdOf(isTrustedSender)
  const changesOf = createListSender()
  const parts = createChatSender()

  bridge.handle('listThreads', ({ projectId, only }) => {
    return only === 'latest' ? threads.listLatestThreads(projectId, SCREENFUL) : listThreads(projectId)
  })

  bridge.handle('listThreadChanges', ({ projectId, since }) => changesOf(() => listThreads(projectId), since))

  bridge.handle('loadThread', async ({ projectId, threadId, restId }, message) => {
    const windowId = windowIdOf(message)
    if (restId) return parts.goOn(restId)
    const read = () => threads.readThreadAsync(projectId, threadId, { strict: true })
    const found = await read()
    const saved = (await catchUpWithMember(projectId, threadId)) ? await read() : found
    if (!saved) return null
    const thread = (await recordGoalNews(projectId, threadId, saved)) ?? saved
    await digestInSteps(thread)
    const shown = await neighbours.codex.refreshSavedFleet(thread)
    // News of helpers isn't saved, so the window's copy is compared without it.
    return parts.begin(shown, () => ownership.observe(windowId, thread))
  })

  bridge.handle('loadEarlierMessages', async ({ projectId, threadId, loaded, limit }, message) => {
    windowIdOf(message)
    const room = await threads.readThreadAsync(projectId, threadId)
    const archiveId = room?.nuvroContext?.compactedArchiveId?.trim()
    const archive = archiveId ? await threads.readThreadAsync(projectId, archiveId) : null
    const isOfRoom = archive?.nuvroContext?.keptFromDesk === threadId
    return earlierMessagesPage(isOfRoom ? archive : null, { loaded, limit })
  })

  bridge.handle('saveThread', async ({ thread }, message) => {
    const windowId = windowIdOf(message)
    ownership.assertEditor(windowId, thread.id)
    const { savedStart, ...end }: ThreadSave = { ...threadOf(thread), updatedAt: now() }
    let sent = end
    const isMembers = Boolean(sent.nuvroContext?.teamMember)
    let before = null as Thread | null

    const written = await threads.updateThreadFile(
      sent.projectId,
      sent.id,
      stored => {
        before = stored
        // Choosing an engine for a chat that has no message yet makes no chat.
        const isEmpty = !savedStart && !end.messages.length
        if (isMembers && !stored && end.id.startsWith('t_member_') && isEmpty) return null
        if (!stored && threads.wasDeleted(end)) throw new Error(CHAT_DELETED)
        if (savedStart) sent = { ...end, messages: [...startOf(stored, savedStart), ...end.messages] }
        const next = keepArchived(stored, isMembers ? keepRoom(stored, sent) : sent)
        ownership.assertWrite(windowId, stored, next)
        return mergeAmbientCardMessages(stored, next)
      },
      saved => {
        // Must happen before the file changes again.
        ownership.observe(windowId, saved)
        return neighbours.members.mirrorMemberThreadBestEffort(saved)
      },
    )
    if (!written) return sent
    if (isMembers) await tellMember(before, sent, written)
    const isCompacted = written.nuvroContext?.compactedAt !== sent.nuvroContext?.compactedAt
    return savedStart && !isCompacted ? withoutMessages(written) : written
  })

  bridge.handle('upsertThreadMessage', async ({ projectId, threadId, message }, from) => {
    const windowId = windowIdOf(from)
    const written = await change(windowId, projectId, threadId, stored => {
      if (!isAmbientOwnedMessage(message)) ownership.assertEditor(windowId, threadId)
      if (!stored && threads.wasDeleted({ projectId, id: threadId, createdAt: 0 }))
        throw new Error(CHAT_DELETED)
      return upsertMessageIntoThread(stored, { projectId, threadId, message, nowMs: now() })
    })
    // A room may be open in any window; the other cards are followed by every window itself.
    if (written && isTaskUpdateMessage(message)) {
      const thread = threadSummaryForEvent(written)
      broadcastChatEvent({ type: 'thread-message', projectId, threadId, message, thread })
    }
    return written && withoutMessages(written)
  })

  bridge.handle('archiveThread', async ({ projectId, threadId, archive }, message) => {
    const windowId = windowIdOf(message)
    ownership.assertEditor(windowId, threadId)
    const written = await change(windowId, projectId, threadId, stored => {
      ownership.assertEditor(windowId, threadId)
      return stored && { ...stored, archivedAt: archive ? now() : null, updatedAt: now() }
    })
    return written !== null
  })

  bridge.handle('deleteThread', ({ projectId, threadId }, message) => {
    const windowId = windowIdOf(message)
    const mayDelete = () => ownership.assertEditor(windowId, threadId)
    mayDelete()
    return threads.deleteThreadFile(projectId, threadId, mayDelete)
  })

  /** A window's copy stays current after a change that the window asked for. */
  async function change(
    windowId: number,
    projectId: string,
    threadId: string,
    update: ThreadUpdate,
  ): Promise<Thread | null> {
    let before = null as Thread | null
    return threads.updateThreadFile(
      projectId,
      threadId,
      stored => {
        before = stored
        return update(stored)
      },
      written => ownership.observeChange(windowId, before, written),
    )
  }

  function keepRoom(stored: Thread | null, sent: ThreadSave): ThreadSave {
    const next = stored ? mergeStoredMemberCompaction(stored, sent, { now: now() }) : sent
    return stored && isGreetingOnlyThreadShrink(stored, next) ? { ...next, messages: stored.messages } : next
  }

  async function tellMember(before: Thread | null, sent: Thread, written: Thread): Promise<void> {
    const { projects, members } = neighbours
    const folder = hasOtherEngine(before, sent) && (await projects.projectFolder(sent.projectId))
    if (folder) await members.refreshSavedMemberChoice(folder, sent.nuvroContext?.teamMember ?? '')
    if (hasNewCompletedTurn(before, sent)) members.scheduleMemberThreadCompaction(written)
  }

  function listThreads(projectId: string): Promise<ThreadSummary[]> {
    void ignoreFailure(() => watchMembers(projectId))
    return threads.listThreadsAsync(projectId)
  }

  /** Answers the project's folder. */
  async function watchMembers(projectId: string): Promise<string | null> {
    const folder = await neighbours.projects.projectFolder(projectId)
    if (folder) void ignoreFailure(() => neighbours.members.ensureMemberTickWatchesForProject(folder))
    return folder
  }

  /** True when the chat has changed. A chat opens whatever becomes of this. */
  async function catchUpWithMember(projectId: string, threadId: string): Promise<boolean> {
    try {
      const folder = await watchMembers(projectId)
      return !!folder && (await neighbours.members.backfillMemberDeskThread(folder, projectId, threadId))
    } catch {
      return false
    }
  }

  /** The chat with what became of its goals; null when that is no news to it. */
  async function recordGoalNews(projectId: string, threadId: string, thread: Thread): Promise<Thread | null> {
    const { messages } = await neighbours.codex.refreshSavedChatGoals(thread)
    const news = messages.flatMap(({ codexGoal }, index) =>
      codexGoal && codexGoal !== thread.messages[index]?.codexGoal ? [codexGoal] : [],
    )
    return news.length > 0 ? threads.recordChatGoalUpdates(projectId, threadId, news) : null
  }
}

/** The messages that a window hasn't sent, since it has them as they are saved. */
function startOf(
  stored: Thread | null,
  { count, lastId }: NonNullable<ThreadSave['savedStart']>,
): readonly Message[] {
  if (!lastId || stored?.messages[count - 1]?.id !== lastId) throw new Error(OTHER_START)
  return stored.messages.slice(0, count)
}

function withoutMessages({ messages: _, ...rest }: Thread): SavedThread {
  return rest
}
