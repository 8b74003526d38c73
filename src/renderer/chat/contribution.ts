import { type Contribution, whileOpen } from '../frame'
import { lazyView } from '../ui'
import { chatHooks } from './chatHooks'
import { PlanModeBar } from './commands/PlanModeBar'
import { GoalBar } from './goals/GoalBar'
import { ChatScreen } from './screen/ChatScreen'
import { OfflineNote } from './screen/OfflineNote'
import { stopChatsOf } from './stopChats'
import { chatCards } from './thread'
import { CodexApprovals } from './tools/CodexApprovalDialog'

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
  overlays: [
    CodexApprovals,
    whileOpen(
      'cliSessions',
      lazyView(async () => (await import('./commands/CliSessionsDialog')).CliSessionsDialog),
    ),
  ],
  aboveComposer: [OfflineNote, GoalBar, PlanModeBar],
  chatHooks,
  messageCards: chatCards,
  // From now on this window hears when another one stops its replies.
  start: workbench => void stopChatsOf(workbench),
}
