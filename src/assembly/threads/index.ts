/** The files that keep chats and the receipts of their turns. */
import { join } from 'node:path'
import { chatDraftsFeature } from '../../features/threads/chatDrafts'
import { keptDeskChatsFeature } from '../../features/threads/keptDeskChats'
import { savedChatsFeature } from '../../features/threads/savedChats'
import { turnReceiptsFeature } from '../../features/threads/turnReceipts'
import { createChatBroadcast } from '../../lib/application/requests/chatBroadcast'
import { isSwitchedOn } from '../../lib/application/settings'
import { createRunningReplies } from '../../lib/chat/runningReplies'
import { createChatDrafts } from '../../lib/threads/drafts/chatDrafts'
import { createDraftFiles } from '../../lib/threads/drafts/draftFiles'
import { chatOfDraft } from '../../lib/threads/drafts/draftKey'
import { createImprovementStatus } from '../../lib/threads/improvementStatus'
import { createThreadStore, type ThreadStore } from '../../lib/threads/threadStore'
import { createTurnReceipts, type TurnReceipts } from '../../lib/threads/turnReceipts'
import type { EarlyAreas } from '..'
import { receiptSlots, threadsSlots } from '../slots'

export interface ThreadsArea extends ThreadStore {
  receipts: TurnReceipts
  unsentOwners: ReturnType<typeof createChatDrafts>['owners']
  /** Tells every window. */
  broadcastChatEvent: ReturnType<typeof createChatBroadcast>
}

export function assembleThreads(areas: EarlyAreas): ThreadsArea {
  const { dataFolder, env, files, telemetry } = areas.launch
  const { bridge, isTrustedSender, openWindows } = areas.security
  const { ownership, turns } = areas.chat
  const neighbours = threadsSlots(areas)

  const broadcastChatEvent = createChatBroadcast({
    windows: openWindows,
    sendChatEvent: turns.sendChatEvent,
  })
  const threads = createThreadStore({
    dataFolder,
    queueFileOperation: files.queueFileOperation,
    async deleteRest(projectId, threadId) {
      const chat = await threads.readThreadAsync(projectId, threadId)
      if (chat) await neighbours.members.removeMemberMirror(chat)
      await neighbours.checkpoints.remove(threadId)
      await receipts.removeReceipts(threadId)
      await deleteDraft(projectId, threadId)
    },
    deleted({ projectId, id: threadId }) {
      broadcastChatEvent({ type: 'thread-deleted', projectId, threadId })
      neighbours.notifications.forgetChat(threadId)
    },
  })
  savedChatsFeature({ bridge, isTrustedSender, threads, ownership, broadcastChatEvent, neighbours })
  keptDeskChatsFeature({ bridge, isTrustedSender, threads, ownership, neighbours })

  const drafts = createChatDrafts({
    files: createDraftFiles(join(dataFolder, 'drafts')),
    async readMessages(key) {
      const { projectId, threadId } = chatOfDraft(key)
      return (await threads.readThreadAsync(projectId, threadId))?.messages ?? []
    },
  })
  const { deleteDraft } = chatDraftsFeature({
    bridge,
    isTrustedSender,
    drafts,
    threads,
    pages: areas.windows.pages,
  })
  areas.windows.accompany({ closed: drafts.windowClosed })
  areas.application.beforeQuit.push(drafts.writeAll)

  const { loadLatestLocalCodexImproveReceipt } = receiptSlots(areas)
  const receiptsFolder = join(dataFolder, 'receipts')
  const showInternalReceipts = isSwitchedOn(env.TARQUEN_SHOW_INTERNAL_RECEIPTS)
  const receipts = createTurnReceipts({
    receiptsFolder,
    showInternalReceipts,
    queueFileWrite: files.queueFileWrite,
    logTelemetry: telemetry.logTelemetry,
    sendChatEvent: turns.sendChatEvent,
  })
  turnReceiptsFeature({
    bridge,
    receipts,
    buildImprovementStatus: createImprovementStatus({
      receiptsFolder,
      showInternalReceipts,
      telemetryFile: join(dataFolder, 'telemetry.jsonl'),
      allowTrainingReceipts: isSwitchedOn(env.TARQUEN_ALLOW_TRAINING_RECEIPTS),
      loadLatestLocalCodexImproveReceipt,
    }),
  })
  areas.application.runningWork.listWith(
    createRunningReplies({
      turns,
      ownership,
      abortChatRequest: areas.chat.abortChatRequest,
      // The titles of another person's chats aren't for whoever quits.
      readProjects: () => areas.projects.listProjects().catch(() => []),
      listThreads: threads.listThreadsAsync,
    }),
  )
  return { ...threads, receipts, broadcastChatEvent, unsentOwners: drafts.owners }
}
