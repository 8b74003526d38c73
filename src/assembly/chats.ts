import { join } from 'node:path'
import { ipcMain } from '../../shell'
import { chatWindowsFeature } from '../features/chat/chatWindows'
import { enginesFeature } from '../features/engines/engines'
import { keptDeskChatsFeature } from '../features/threads/keptDeskChats'
import { savedChatsFeature } from '../features/threads/savedChats'
import { turnReceiptsFeature } from '../features/threads/turnReceipts'
import type { MainWindows } from '../features/windows/mainWindows'
import type { Account } from '../lib/account/account'
import { isSwitchedOn } from '../lib/application/settings'
import { type Chat, createChat } from '../lib/chat/chat'
import { protectWindowChatHandlers } from '../lib/chat/ownership/chatStartGuard'
import { createShownChats } from '../lib/chat/ownership/shownChats'
import { createWindowChatOwnership } from '../lib/chat/ownership/windowChatOwnership'
import { createEngines, type Engines } from '../lib/engines/engines'
import { noNeighbours as noEngineNeighbours } from '../lib/engines/neighbours'
import { resolveProjectDirectoryAsync } from '../lib/projects/projectPaths'
import type { FileAccess } from '../lib/security/fileAccess/fileAccess'
import { createImprovementStatus } from '../lib/threads/improvementStatus'
import { noNeighbours as noThreadNeighbours } from '../lib/threads/neighbours'
import { createThreadStore } from '../lib/threads/threadStore'
import { createTurnReceipts, noReceiptRules } from '../lib/threads/turnReceipts'
import type { Launch } from '../main'
import type { Services } from './services'
import type { Trust } from './trust'

export interface Chats {
  chat: Chat
  engines: Engines
  /** To be called after the last feature: every chat start has its handler by then. */
  guardChatStarts(): void
}

/** Chats: the windows that show them, the engines that answer them, the files that keep them. */
export function assembleChats(
  launch: Launch,
  trust: Trust,
  services: Services,
  made: { windows: MainWindows; account: Account; fileAccess: FileAccess },
): Chats {
  const { appPath, dataFolder, env, files, telemetry } = launch
  const { bridge, isTrustedSender } = trust
  const { projectList, requests } = services
  const { windows } = made

  const ownership = createWindowChatOwnership({ changed: threadId => chatWindows.tellWindows(threadId) })
  const shownChats = createShownChats()
  const chatWindows = chatWindowsFeature({ bridge, isTrustedSender, ownership, shownChats, ...windows })
  const chat = createChat({
    push: (page, event) => bridge.push(page, 'onChatEvent', event),
    ownership,
    ...telemetry,
    ...requests,
  })

  const threads = createThreadStore({ dataFolder, ...files })
  const savedChats = {
    bridge,
    isTrustedSender,
    threads,
    ownership,
    neighbours: {
      ...noThreadNeighbours,
      projects: {
        async projectFolder(projectId: string) {
          const project = (await projectList.readProjectsAsync()).find(({ id }) => id === projectId)
          return resolveProjectDirectoryAsync(project?.path)
        },
      },
    },
  }
  savedChatsFeature(savedChats)
  keptDeskChatsFeature(savedChats)

  const receiptSettings = {
    receiptsFolder: join(dataFolder, 'receipts'),
    showInternalReceipts: isSwitchedOn(env.TARQUEN_SHOW_INTERNAL_RECEIPTS),
  }
  turnReceiptsFeature({
    bridge,
    receipts: createTurnReceipts({
      ...receiptSettings,
      ...files,
      ...telemetry,
      ...chat,
      rules: noReceiptRules,
    }),
    buildImprovementStatus: createImprovementStatus({
      ...receiptSettings,
      telemetryFile: join(dataFolder, 'telemetry.jsonl'),
      allowTrainingReceipts: isSwitchedOn(env.TARQUEN_ALLOW_TRAINING_RECEIPTS),
      loadLatestLocalCodexImproveReceipt: async () => null,
    }),
  })

  const engines = createEngines({
    ...launch,
    ...files,
    ...telemetry,
    ...services,
    ...made,
    appFolder: appPath,
    chat,
    neighbours: { ...noEngineNeighbours, threads },
  })
  const { abortChatRequest, endTurnsOf } = enginesFeature({ bridge, env, chat, engines, ownership, requests })
  windows.accompany({
    closed(pageId) {
      endTurnsOf(pageId)
      shownChats.close(pageId)
      ownership.close(pageId)
    },
  })

  return {
    chat,
    engines,
    guardChatStarts: () =>
      protectWindowChatHandlers({ ipcMain, ownership, isTrustedSender, ...chat, abort: abortChatRequest }),
  }
}
