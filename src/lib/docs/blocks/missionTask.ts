/** The task that a mission block is sent to. */
import type { TaskProjectionTask } from '../../../types'
import { trimmedTextOf } from '../../base/json/fields'
import { lineStart } from '../../base/text/plainText'

/** Neither title nor note may begin like an option of the tool that keeps the tasks. */
export const taskOfMission = (projectPath: string, mission: string) => ({
  projectPath,
  title: lineStart(mission.replace(/^[\s-]+/, ''), 120) || 'Mission',
  owner: 'mission-lead',
  tag: 'mission',
  note: `A mission from a document:\n${mission}`,
})

const SENTENCES: [statuses: string[], words: string, hasResult?: true][] = [
  [['open', 'backlog'], 'is waiting for a worker'],
  [['review', 'ready'], 'is in review', true],
  [['done', 'reviewed', 'accepted'], 'is done', true],
  [['failed'], 'failed', true],
  [['stopped'], 'was stopped'],
  [['blocked'], 'is blocked'],
  [['canceled', 'cancelled'], 'was canceled'],
  [[''], 'was sent'],
]

export function describeTaskStatus(taskRef: string, task: Partial<TaskProjectionTask>): string {
  const status = trimmedTextOf(task.status).toLowerCase()
  const who = trimmedTextOf(task.claimed_by) || trimmedTextOf(task.owner)
  if (['claimed', 'in_progress', 'running', 'doing'].includes(status))
    return `Task ${taskRef} is being worked${who && ` by ${who}`}.`
  const [, words = `status: ${status}`, hasResult] =
    SENTENCES.find(([statuses]) => statuses.includes(status)) ?? []
  return `Task ${taskRef} ${words}. ${hasResult ? lineStart(task.result, 160) : ''}`.trim()
}
