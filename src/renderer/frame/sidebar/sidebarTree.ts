/** What the person has done to the sidebar. It outlives the sidebar's own drawing, which comes and goes in a narrow window. */
import { createStore } from 'zustand/vanilla'
import { messageOf } from '../../../lib/base/errors'
import type { Project, ThreadSummary } from '../../../types'
import { teamPanelOf } from '../../teamHub/state/teamPanel'
import { saveErrorText } from '../../ui/plainErrorText'
import type { Place } from '../navigation/navigation'
import { perWindow } from '../workbench/perWindow'
import { type Branch, closedBranch, type Section } from './sidebarRows'

const MORE_CHATS = 40

export interface SidebarTreeState {
  mode: 'roster' | 'chats'
  /** By project id. */
  branches: Readonly<Record<string, Branch>>
  /** The menu of a project or, with a chat, that of the chat. */
  menu?: { projectId: string; chat?: ThreadSummary; x: number; y: number }
  renamingId?: string
  /** The person is being asked whether this should go. */
  removing?: Project | ThreadSummary
  /** Why the last action failed. */
  trouble?: string
  /** The project whose chat has just left the list for the archived ones. */
  archivedIn?: string
}

export const sidebarTreeOf = perWindow(workbench => {
  const { bridge, chats, navigation, projects } = workbench
  const state = createStore<SidebarTreeState>(() => ({ branches: {}, mode: 'chats' }))
  /** Other views, and a chat with a teammate in a tab of its own, leave it as it is. */
  function followView({ mainView, threadId }: Place): void {
    if (mainView === 'teamChat') state.setState({ mode: 'roster' })
    else if (mainView === 'chat' && !threadId.startsWith('t_member_')) state.setState({ mode: 'chats' })
  }
  followView(navigation.state.getState().place)
  navigation.state.subscribe(({ place }) => followView(place))
  const branchOf = (projectId: string) => state.getState().branches[projectId] ?? closedBranch
  const change = (projectId: string, changes: Partial<Branch>) =>
    state.setState(({ branches }) => ({
      branches: { ...branches, [projectId]: { ...branchOf(projectId), ...changes } },
    }))

  function read(projectId: string): void {
    change(projectId, { failure: undefined })
    chats.loadThreads(projectId).catch(error => change(projectId, { failure: messageOf(error) }))
    // The chats are what the list is for: it does without a team or features that can't be read.
    void teamPanelOf(workbench).reloadProjectTeam(projectId)
    const path = projects.find(projectId)?.path
    if (!path) return
    bridge.listProjectFeatures(path).then(
      features => change(projectId, { features }),
      () => change(projectId, { features: [] }),
    )
  }

  function setExpanded(projectId: string, isExpanded: boolean): void {
    if (branchOf(projectId).isExpanded === isExpanded) return
    change(projectId, { isExpanded, chatLimit: closedBranch.chatLimit })
    if (isExpanded) read(projectId)
  }

  return {
    state,
    read,
    setExpanded,
    showMore: (projectId: string) =>
      change(projectId, { chatLimit: branchOf(projectId).chatLimit + MORE_CHATS }),

    toggleArchived(projectId: string): void {
      setExpanded(projectId, true)
      change(projectId, { showsArchived: !branchOf(projectId).showsArchived })
      state.setState({ archivedIn: undefined })
    },

    toggleSection(projectId: string, section: Section): void {
      const open = branchOf(projectId).openSections
      const openSections = open.includes(section)
        ? open.filter(other => other !== section)
        : [...open, section]
      change(projectId, { openSections })
    },

    /** Tells the person at the foot of the list when the work fails. */
    attempt(work: Promise<unknown>): void {
      state.setState({ trouble: undefined, archivedIn: undefined })
      work.catch(error =>
        state.setState({ trouble: saveErrorText(error, 'That could not be saved. Try again.') }),
      )
    },

    /** Unfolds the project that the person is in, and each one that they go to. A project that is alone starts folded. */
    followPlace(): () => void {
      const { projectId, threadId } = navigation.state.getState().place
      const isAlone = projects.state.getState().list?.length === 1
      if (projectId && (threadId || !isAlone)) setExpanded(projectId, true)
      return navigation.state.subscribe(({ place }, { place: before }) => {
        const isElsewhere = place.projectId !== before.projectId || place.threadId !== before.threadId
        if (isElsewhere && place.projectId && (before.projectId || place.threadId || !isAlone))
          setExpanded(place.projectId, true)
      })
    },
  }
})
