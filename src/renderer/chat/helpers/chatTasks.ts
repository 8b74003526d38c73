/** Tasks as a chat deals with them: who may get one, and what was just said to one. */
import type { ProjectTeamMember, TaskMessage, TaskProjection } from '../../../types'

const GONE = /^(?:retired|archived|inactive|deleted)$/i

/** The members that a chat may give a task to. */
export const activeChatTaskMembers = <
  Member extends Pick<ProjectTeamMember, 'slug' | 'canExecute' | 'lifecycle' | 'status'>,
>(
  members: readonly Member[],
): Member[] =>
  members.filter(
    ({ slug, canExecute, lifecycle = '', status = '' }) =>
      slug !== 'home-player' && canExecute !== false && !GONE.test(lifecycle) && !GONE.test(status),
  )

/** Shows a message in its task before the task store has told of it. Without a change it is the very same snapshot. */
export function appendTaskMessage<Snapshot extends Pick<TaskProjection, 'tasks'>>(
  snapshot: Snapshot | undefined,
  taskId: string,
  actor: string,
  content: string,
  meta?: TaskMessage['meta'],
  now = Date.now(),
): Snapshot | undefined {
  const task = snapshot?.tasks.find(({ id }) => id === taskId)
  const messages = task?.messages ?? []
  if (!snapshot || !task || !content.trim() || messages.some(known => known.content === content))
    return snapshot
  const version = (task.current_version ?? messages.length) + 1
  const answered = {
    ...task,
    messages: [...messages, { version, actor, content, created_at: now, meta }],
    latest_event_type: 'message',
    updated_at: now,
  }
  return { ...snapshot, tasks: snapshot.tasks.map(each => (each === task ? answered : each)) }
}
