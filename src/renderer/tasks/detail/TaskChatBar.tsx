import { taskDisplayTitle, taskThreadId } from '../../../lib/tasks/taskDisplay'
import { useChatState } from '../../chat/model'
import '../../chat/screen/chatBar.css'
import { useWorkbench } from '../../frame'
import { lazyView, Popover } from '../../ui'

const ChatTaskDetail = lazyView(async () => (await import('./ChatTaskDetail')).ChatTaskDetail)

/** In a task's own chat: which task it is, with its details a press away. */
export function TaskChatBar({ projectId, threadId }: { projectId: string; threadId: string }) {
  const projectPath = useWorkbench().projects.find(projectId)?.path
  const task = useChatState(({ contextByThread }) =>
    contextByThread[threadId]?.linkedTasks?.find(
      ({ taskId }) => taskThreadId(projectId, taskId) === threadId,
    ),
  )
  if (!task || !projectPath) return null
  return (
    <Popover
      label="Task"
      side="top"
      className="tasks-detail-popover"
      trigger={
        <button type="button" className="chat-bar">
          <span className="chat-bar-chip">Task</span>
          <span className="chat-bar-words">{taskDisplayTitle(task, 120)}</span>
          Details
        </button>
      }
    >
      <ChatTaskDetail projectPath={projectPath} taskId={task.taskId} />
    </Popover>
  )
}
