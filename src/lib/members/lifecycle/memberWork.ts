/** What a member has in hand when it is let go: runs that must end, and tasks that must stop or go to another. */
import { setTimeout as sleep } from 'node:timers/promises'
import { type Fields, firstText, recordOf, textOf } from '../../base/json/fields'
import { safeTaskCommandId } from '../../base/text/identifiers'
import type { RunNuvroTaskCommand } from '../../tasks/taskCommand'
import { HOME_PLAYER_SLUG } from '../identity'
import { readLiveMissionOwners } from '../liveMissionOwners'
import type { MembersNeighbours } from '../neighbours'

const CLOSED = /^(done|completed|cancell?ed|failed|archived)$/i
const STOP_WAIT_MS = 10_000
const STOP_POLL_MS = 100

export type OwnedTask = Fields & { id: string; title: string }

export interface TaskChoice {
  taskAction?: 'stop' | 'reassign'
  /** Who takes the tasks over. */
  target?: string
}

export interface MemberWorkNeeds {
  runNuvroTaskCommand: RunNuvroTaskCommand
  neighbours: Pick<MembersNeighbours, 'runs' | 'alwaysOn' | 'homePlayer'>
  now?: () => number
}

export type MemberWork = ReturnType<typeof createMemberWork>

export function createMemberWork({ runNuvroTaskCommand, neighbours, now = Date.now }: MemberWorkNeeds) {
  const isAtWork = (root: string, slug: string): boolean => neighbours.runs.hasMemberRun(root, slug)

  async function changeTask(root: string, args: string[], otherwise: string) {
    const { ok, error } = await runNuvroTaskCommand(root, [...args, '--json'])
    if (!ok) throw new Error(textOf(error) || otherwise)
  }

  return {
    isAtWork,

    /** Fails for a member on a mission, and when the tasks aren't known. */
    async ownedTasks(root: string, slug: string): Promise<OwnedTask[]> {
      const { ok, error, tasks } = await runNuvroTaskCommand(root, ['list', '--all', '--json'])
      if (ok === false || !Array.isArray(tasks))
        throw new Error(textOf(error) || 'Could not check active work')
      if ((await readLiveMissionOwners(root)).includes(slug))
        throw new Error('Stop or reassign this teammate’s active mission before removing them')
      return memberOwnedTasks(tasks, slug)
    },

    async stopWork(root: string, slug: string): Promise<void> {
      await neighbours.alwaysOn.switchOff(root, slug)
      if (slug === HOME_PLAYER_SLUG) return void (await neighbours.homePlayer.stopWarmProcess())
      const { ok, error } = await neighbours.runs.stopMemberLoopProcess(root, slug)
      if (!ok) throw new Error(error || 'Could not stop background work')
      const deadline = now() + STOP_WAIT_MS
      while (isAtWork(root, slug)) {
        if (now() >= deadline) throw new Error('Background work is still stopping. Try again shortly')
        await sleep(STOP_POLL_MS)
      }
    },

    /** The first failure ends it; what was settled until then stays so. */
    async settleTasks(
      root: string,
      slug: string,
      tasks: OwnedTask[],
      { taskAction, target = '' }: TaskChoice,
    ) {
      for (const task of tasks) {
        const checked = safeTaskCommandId(task.id)
        if (!checked.ok) throw new Error(checked.error)
        if (taskAction === 'reassign') {
          if (task.claimed_by)
            await changeTask(root, ['release', checked.id, '--as', slug], 'Could not release task')
          await changeTask(root, ['claim', checked.id, '--as', target], 'Could not reassign task')
        } else
          await changeTask(root, ['done', checked.id, '--failed', '--as', 'human'], 'Could not stop task')
      }
    },
  }
}

export const memberOwnedTasks = (tasks: unknown[], slug: string): OwnedTask[] =>
  tasks
    .map(recordOf)
    .filter(task => slug !== '' && ownerOf(task) === slug && !CLOSED.test(textOf(task.status)))
    .map(task => ({ ...task, id: String(task.id ?? ''), title: textOf(task.title) }))

const ownerOf = (task: Fields): string =>
  firstText(task, ['claimed_by', 'owner', 'assigned_to']) || textOf(recordOf(task.metadata).assigned_to)
