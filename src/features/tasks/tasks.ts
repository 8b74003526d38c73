/** Answers the windows about tasks. Lists are read from files; all else is asked of the command-line tool. */
import type { MainBridge } from '../../../bridge/main'
import * as args from '../../lib/tasks/requests/taskArguments'
import { createTaskRequests, type TaskRequestsNeeds } from '../../lib/tasks/requests/taskRequests'
import { discoverTaskProjections } from '../../lib/tasks/surface/discoverTaskProjections'
import { readProjectionForSurface } from '../../lib/tasks/surface/readProjectionForSurface'

export interface TasksNeeds extends TaskRequestsNeeds {
  bridge: MainBridge
  /** The person's name on this computer. */
  loginName: string | undefined
}

export function tasksFeature(needs: TasksNeeds) {
  const { bridge, loginName, heldTasks, safeProjectPathAsync, discoveryRoots } = needs
  const requests = createTaskRequests(needs)
  const { command, createTaskFromPayload, safeTaskCaptureProjectPathAsync } = requests

  bridge.handle('readTaskProjection', async payload => {
    const root = await safeProjectPathAsync(payload?.projectPath)
    if (!root) return { projection: null, error: 'invalid project' }
    void heldTasks.giveBack(root)
    return readProjectionForSurface(root)
  })
  bridge.handle('discoverTaskProjections', () => discoverTaskProjections(discoveryRoots))

  bridge.handle('readTaskCurrent', command(args.currentArgs))
  bridge.handle('readTaskQueue', command(args.queueArgs))
  bridge.handle('readTaskPage', requests.readTaskPage)
  bridge.handle('readTaskDetail', requests.readTaskDetail)

  bridge.handle('createTask', createTaskFromPayload)
  bridge.handle('delegateTask', command(args.delegateArgs))
  bridge.handle('noteTask', command(args.sayArgs))
  bridge.handle('claimTask', command(args.claimArgs))
  bridge.handle('backlogTask', command(args.backlogArgs))
  bridge.handle('stopTask', requests.stopTask)
  bridge.handle('finishTask', command(args.finishArgs))

  bridge.handle('reviewTask', command(args.reviewArgs))
  bridge.handle('reviseTask', command(args.reviseArgs))
  bridge.handle('startTaskReviewChat', command(args.reviewChatArgs))
  bridge.handle('continueTaskWork', command(args.continueWorkArgs))
  bridge.handle(
    'autoAcceptCertified',
    command(asked => args.autoAcceptArgs(asked, loginName)),
  )

  return { createTaskFromPayload, safeTaskCaptureProjectPathAsync }
}
