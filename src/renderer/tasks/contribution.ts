import type { Contribution } from '../frame'
import { readFirst } from '../homePlayer/privateCheck'
import { lazyView } from '../ui'
import { taskChatHooks } from './chatHooks'
import { TaskChatBar } from './detail/TaskChatBar'
import { noteTasksChanged } from './taskChanges'

export const contribution: Contribution = {
  views: {
    tasks: lazyView(async () => (await import('./board/TasksView')).TasksView),
    missions: lazyView(async () => (await import('./missions/MissionsView')).MissionsView),
  },
  aboveComposer: [TaskChatBar],
  chatHooks(workbench) {
    const { bridge, chats, projects } = workbench
    return taskChatHooks(
      { bridge, chats, projects, readFirst: message => readFirst(workbench, message) },
      projectId => noteTasksChanged(workbench, projectId),
    )
  },
}
