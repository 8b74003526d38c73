/** What the list of projects and chats does besides leading there. */
import type { Bridge } from '../../../../bridge/page'
import type { Project, ThreadSummary } from '../../../types'
import type { Chats } from '../../chat/model'
import type { Projects } from '../../projects/projects'
import type { Navigation } from '../navigation/navigation'

export interface ListActionsNeeds {
  bridge: Pick<Bridge, 'archiveThread' | 'deleteThread'>
  projects: Projects
  chats: Pick<Chats, 'loadThreads' | 'forgetUnsaved'>
  navigation: Navigation
}

export type ListActions = ReturnType<typeof createListActions>

export function createListActions({ bridge, projects, chats, navigation }: ListActionsNeeds) {
  const placeNow = () => navigation.state.getState().place

  return {
    /** Answers whether a project was added. The window shows it then. */
    async addFolder(): Promise<boolean> {
      const project = await projects.add()
      // Nobody wants back to a window without a project.
      const leavesTrace = placeNow().projectId !== ''
      if (project) navigation.go({ mainView: 'chat', projectId: project.id, threadId: '' }, { leavesTrace })
      return project !== undefined
    },

    async removeProject({ id }: Project): Promise<void> {
      await projects.remove(id)
      const next = projects.state.getState().list?.[0]?.id ?? ''
      if (placeNow().projectId === id)
        navigation.go({ mainView: 'chat', projectId: next, threadId: '' }, { leavesTrace: false })
      navigation.forget(({ projectId }) => projectId === id)
    },

    async archiveChat({ projectId, id }: ThreadSummary, isArchived: boolean): Promise<void> {
      await bridge.archiveThread(projectId, id, isArchived)
      await chats.loadThreads(projectId)
      if (isArchived && placeNow().threadId === id) navigation.go({ threadId: '' })
    },

    async deleteChat({ projectId, id }: ThreadSummary): Promise<void> {
      await bridge.deleteThread(projectId, id)
      chats.forgetUnsaved(projectId, id)
      await chats.loadThreads(projectId)
      if (placeNow().threadId === id) navigation.go({ threadId: '' }, { leavesTrace: false })
      navigation.forget(({ threadId }) => threadId === id)
    },
  }
}
