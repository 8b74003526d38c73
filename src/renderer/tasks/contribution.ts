import type { Contribution } from '../frame'
import { lazyView } from '../ui'
import { taskChatHooks } from './chatHooks'
import { TaskChatBar } from './detail/TaskChatBar'

export const contribution: Contribution = {
  views: {
    tasks: lazyView(async () => (await import('./board/TasksView')).TasksView),
    missions: lazyView(async () => (await import('./missions/MissionsView')).MissionsView),
  },
  aboveComposer: [TaskChatBar],
  chatHooks: taskChatHooks,
}
