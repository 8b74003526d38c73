import type { Contribution } from '../frame'
import { ChatScreen } from './screen/ChatScreen'
import { OfflineNote } from './screen/OfflineNote'
import { chatCards } from './thread'
import { CodexApprovals } from './tools'

export const contribution: Contribution = {
  // Not lazy: windows begin with it.
  views: { chat: ChatScreen },
  overlays: [CodexApprovals],
  aboveComposer: [OfflineNote],
  messageCards: chatCards,
}
