/** What the person has open of the team's screens, and the ways from one to another. It outlives the sidebar's drawing. */
import { createStore } from 'zustand/vanilla'
import { findMemberDeskThread } from '../../lib/members/memberConversation'
import { deskKeyFor } from '../chat/model/deskKey'
import { perWindow } from '../frame'
import { localWorldOf } from '../world/useLocalWorld'
import {
  closedPanel,
  type TeammatePanelAction,
  type TeammatePanelState,
  teammatePanelReducer,
} from './dashboard/teammatePanel'
import { isSeparateChat } from './roster/memberChatLists'

export interface TeamScreenState {
  /** The dashboard beside the chat. It shows whoever that chat is with. */
  panel: TeammatePanelState
  showsAllWork: boolean
}

export const isDashboardOpen = ({ panel }: TeamScreenState): boolean =>
  panel.kind !== 'closed' && panel.kind !== 'archived'

export const teamScreenOf = perWindow(workbench => {
  const { chats, navigation } = workbench
  const { closeWorld } = localWorldOf(workbench)
  const state = createStore<TeamScreenState>(() => ({ panel: closedPanel, showsAllWork: false }))
  const dispatch = (action: TeammatePanelAction) =>
    state.setState(({ panel }) => ({ panel: teammatePanelReducer(panel, action) }))

  navigation.state.subscribe(({ place }, { place: before }) => {
    if (place.projectId !== before.projectId) state.setState({ panel: closedPanel, showsAllWork: false })
    else if (place.mainView !== 'teamChat' || place.memberSlug !== before.memberSlug)
      state.setState({ showsAllWork: false })
  })

  function showMember(projectId: string, memberSlug: string): void {
    const threads = chats.state.getState().threadsByProject[projectId] ?? []
    const threadId = findMemberDeskThread(threads, memberSlug, deskKeyFor(projectId, memberSlug))?.id ?? ''
    state.setState({ showsAllWork: false })
    closeWorld()
    navigation.go({ mainView: 'teamChat', projectId, memberSlug, threadId })
  }

  /** A teammate's desk opens in the team chat, any other chat in a tab of its own. */
  async function showChat(projectId: string, threadId: string, teamMember?: string): Promise<void> {
    const threads = chats.state.getState().threadsByProject[projectId] ?? []
    if (
      teamMember &&
      findMemberDeskThread(threads, teamMember, deskKeyFor(projectId, teamMember))?.id === threadId
    )
      return showMember(projectId, teamMember)
    // After a restart, a chat that has only a draft must be made anew.
    if (teamMember && isSeparateChat({ id: threadId }))
      await chats.ensureThread(projectId, threadId, {
        title: `Working with ${teamMember}`,
        context: { teamMember, deskKey: threadId },
      })
    navigation.go({ mainView: 'chat', projectId, threadId })
  }

  return {
    state,
    dispatch,
    showMember,
    showChat,

    /** A row of work leads to the chat in which it goes on. */
    showWork(projectId: string, { threadId, slug }: { threadId?: string; slug?: string }): void {
      if (threadId) void showChat(projectId, threadId, slug)
      else if (slug) showMember(projectId, slug)
    },

    showAllWork(): void {
      closeWorld()
      navigation.go({ mainView: 'teamChat' })
      state.setState({ showsAllWork: true })
    },

    setDashboardOpen(isOpen: boolean): void {
      // This hides “Undo” for an archived teammate. The archived list can still restore it.
      if (state.getState().panel.kind === 'archived') state.setState({ panel: closedPanel })
      dispatch({ type: isOpen ? 'open' : 'close' })
    },
  }
})
