import { Trees } from 'lucide-react'
import { type Contribution, whileOpen } from '../frame'
import { lazyView } from '../ui'
import { forOwnedChats } from './room/forOwnedChats'
import { memberChatHooks } from './room/memberChatHooks'
import { markTeamChatStage } from './teamChatStartupWaterfall'

export const contribution: Contribution = {
  views: { teamChat: lazyView(async () => (await import('./room/TeamChatView')).TeamChatView) },
  sidebarRoster: lazyView(async () => (await import('./roster/RosterSidebar')).RosterSidebar),
  // Not in the sidebar, which goes when the window gets narrow.
  overlays: [
    whileOpen(
      'newTeammate',
      lazyView(async () => (await import('./hiring/MemberSetupDialog')).MemberSetupDialog),
    ),
  ],
  aboveChat: [forOwnedChats(async () => (await import('./context/ChatHeader')).ChatHeader)],
  besideChat: [forOwnedChats(async () => (await import('./context/ChatSide')).ChatSide)],
  aboveComposer: [forOwnedChats(async () => (await import('./work/RoomWork')).RoomWork)],
  messageCards: [
    {
      isFor: ({ meta }) => meta?.kind === 'member_stream' && meta.memberWorkCard !== undefined,
      Card: lazyView(async () => (await import('./runs/RunSteps')).RunSteps),
    },
  ],
  shortcuts: [
    {
      key: 'n',
      run: workbench => void import('./room/newTeamChat').then(({ newTeamChat }) => newTeamChat(workbench)),
    },
  ],
  commands: [
    {
      label: 'World',
      Icon: Trees,
      run: async workbench =>
        (await import('../world/useLocalWorld')).localWorldOf(workbench).openWorld({ docked: true }),
    },
  ],
  chatHooks: memberChatHooks,
  start(workbench) {
    const { state } = workbench.projects
    const markOnceListed = () => state.getState().list && markTeamChatStage('workspace-config')
    markOnceListed()
    state.subscribe(markOnceListed)
    void import('./watchTeam').then(({ watchTeam }) => watchTeam(workbench))
  },
}
