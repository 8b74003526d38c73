import type { Contribution } from '../frame'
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
  chatHooks: workbench => taskChatHooks(workbench, projectId => noteTasksChanged(workbench, projectId)),
}
