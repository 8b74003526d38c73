/** What the list of projects and chats does, in the sidebar and wherever else they are offered. */
import type { Bridge } from '../../../../bridge/page'
import type { Project, ThreadSummary } from '../../../types'
import type { Chats } from '../../chat/model'
import type { Projects } from '../../projects/projects'
import type { Navigation, Place } from '../navigation/navigation'
import { forgetGivenName } from '../tabs/tabNames'
import type { Tabs } from '../tabs/tabs'

export interface ListActionsNeeds {
  bridge: Pick<Bridge, 'archiveThread' | 'deleteThread'>
  projects: Projects
  chats: Pick<Chats, 'loadThreads' | 'forget' | 'stopThread' | 'takeBack'>
  navigation: Navigation
  tabs: Tabs
}

export type ListActions = ReturnType<typeof createListActions>

export function createListActions({ bridge, projects, chats, navigation, tabs }: ListActionsNeeds) {
  const placeNow = () => navigation.state.getState().place
  const untraced = { leavesTrace: false }

  /** Closes whatever shows something that is gone, and takes it out of the history. */
  function forget(isGone: (chat: { projectId: string; threadId: string }) => boolean): void {
    const isBeside = ({ panels, splitChat }: Place) =>
      panels.includes('split-chat') && !!splitChat && isGone(splitChat)
    if (isBeside(placeNow()))
      navigation.go({ panels: placeNow().panels.filter(id => id !== 'split-chat') }, untraced)
    tabs.forget(isGone)
    navigation.forget(place => isGone(place) || isBeside(place))
  }

  function leaveProjects(isGone: (projectId: string) => boolean): void {
    const next = projects.state.getState().list?.[0]?.id ?? ''
    if (isGone(placeNow().projectId))
      navigation.go({ mainView: 'chat', projectId: next, threadId: '' }, untraced)
    forget(({ projectId }) => isGone(projectId))
  }

  function show({ id }: Project): void {
    // Nobody wants back to a window without a project.
    navigation.go(
      { mainView: 'chat', projectId: id, threadId: '' },
      { leavesTrace: placeNow().projectId !== '' },
    )
  }

  async function leaveBehind(projectId: string, chatId: string): Promise<void> {
    await chats.loadThreads(projectId)
    tabs.close({ kind: 'chat', projectId, threadId: chatId }, untraced)
    if (placeNow().threadId === chatId) navigation.go({ threadId: '' }, untraced)
    forget(({ threadId }) => threadId === chatId)
  }

  return {
    openChat: (projectId: string, threadId: string) =>
      navigation.go({ mainView: 'chat', projectId, threadId }),

    /** Stays in the same view; among the chats, it goes to the project's last tab. */
    openProject(projectId: string): void {
      if (placeNow().projectId === projectId) return
      const tab = tabs.state.getState().list.findLast(tab => tab.projectId === projectId)
      if (tab && placeNow().mainView === 'chat') tabs.activate(tab)
      else navigation.go({ projectId, threadId: '' })
    },

    /** Asks the person for a folder. The window shows it then. */
    async addFolder(): Promise<void> {
      const project = await projects.add()
      if (project) show(project)
    },

    /** For a project that the main process has just put into the list. */
    async showAdded(project: Project): Promise<void> {
      await projects.load()
      show(project)
    },

    async removeProject({ id }: Project): Promise<void> {
      await projects.remove(id)
      leaveProjects(projectId => projectId === id)
    },

    /** Other windows change the list too, and whoever signs in has cloud projects of their own. */
    async followProjects(): Promise<void> {
      await projects.load()
      // A list that can't be read says nothing about what is gone.
      const { list, failure } = projects.state.getState()
      if (list && !failure) leaveProjects(projectId => projectId !== '' && !projects.find(projectId))
    },

    /** An earlier conversation of a desk comes back in that desk, which has only one chat. */
    async archiveChat({ projectId, id, nuvroContext }: ThreadSummary, isArchived: boolean): Promise<void> {
      const deskKey = nuvroContext?.keptFromDesk
      if (deskKey && !isArchived) {
        await chats.takeBack(projectId, deskKey, id)
        navigation.go({ mainView: 'chat', projectId, threadId: deskKey })
        return leaveBehind(projectId, id)
      }
      await bridge.archiveThread(projectId, id, isArchived)
      await chats.loadThreads(projectId)
      if (isArchived) tabs.close({ kind: 'chat', projectId, threadId: id })
    },

    async deleteChat({ projectId, id }: ThreadSummary): Promise<void> {
      chats.stopThread(id)
      await bridge.deleteThread(projectId, id)
      chats.forget(projectId, id)
      forgetGivenName(projectId, id)
      await leaveBehind(projectId, id)
    },
  }
}
