import type { Contribution } from '../frame'
import { lazyView } from '../ui'
import { contextPackHooks } from './contextPack'
import { ChatScreen } from './screen/ChatScreen'
import { OfflineNote } from './screen/OfflineNote'
import { chatCards } from './thread'
import { CodexApprovals } from './tools'

export const contribution: Contribution = {
  // Not lazy: windows begin with it.
  views: { chat: ChatScreen },
  panels: [
    {
      id: 'split-chat',
      title: 'Split chat',
      width: { preferred: 440, min: 324 },
      Content: lazyView(async () => (await import('./screen/SplitChatPane')).default),
    },
  ],
  overlays: [CodexApprovals],
  aboveComposer: [OfflineNote],
  messageCards: chatCards,
  chatHooks: contextPackHooks,
}
