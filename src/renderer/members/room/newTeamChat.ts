import { deskThreadsOf } from '../../chat/desks'
import { DEFAULT_MEMBER } from '../../chat/desks/deskThreads'
import type { Workbench } from '../../frame'

/** A further chat with the teammate whose chat is shown, else with the product's own assistant. */
export function newTeamChat(workbench: Workbench): void {
  const { projectId, threadId, mainView, memberSlug } = workbench.navigation.state.getState().place
  const ofChat = workbench.chats.state.getState().contextByThread[threadId]?.teamMember
  const slug = (mainView === 'teamChat' && memberSlug) || ofChat || DEFAULT_MEMBER
  if (projectId) deskThreadsOf(workbench).openMemberChatTab(projectId, slug)
}
