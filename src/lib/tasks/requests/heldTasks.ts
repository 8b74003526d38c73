/**
 * Tasks that were written into a project's projection while the command-line tool took none. The tool writes that file
 * anew from its own store, which doesn't know them, so each is given to it once it works again.
 */
import { createFreshFlights } from '../../base/async/singleFlight'
import type { QueueFileOperation } from '../../base/files/fileQueue'
import { createJsonFile } from '../../base/files/jsonFile'
import { type Fields, listOf, recordOf, textOf, timestampOf } from '../../base/json/fields'
import { readJsonFields } from '../../projects/ownFiles'
import { taskProjectionPath } from '../projection/taskProjection'
import type { RunNuvroTaskCommand } from '../taskCommand'
import { type CheckedNewTask, newArgs, sayArgs } from './taskArguments'

export type HeldTasks = ReturnType<typeof createHeldTasks>

interface HeldTask extends CheckedNewTask {
  root: string
  id: string
  /** The `generated_at` of the projection that it was written with, or that the tool last refused it at. */
  writtenAt: string
}

/** By its title, where the tool was stopped after it had stored the task. An older one may have the same title. */
const isStored = ({ title, writtenAt }: HeldTask, other: Fields) =>
  other.title === title && timestampOf(other.created_at) > timestampOf(writtenAt)

export function createHeldTasks(
  file: string,
  queueFileOperation: QueueFileOperation,
  run: RunNuvroTaskCommand,
) {
  const held = createJsonFile<HeldTask[]>({
    file,
    empty: [],
    valueIn: json => (Array.isArray(json) ? json : undefined),
    queueFileOperation,
  })
  const share = createFreshFlights<void>()

  async function giveBack(root: string): Promise<void> {
    const tasks = (await held.read()).filter(task => task.root === root)
    if (tasks.length === 0) return
    const projection = await readJsonFields(taskProjectionPath(root))
    const writtenAt = textOf(projection.generated_at)
    // The tool hasn't written since: none is missing yet, and what it refused it would refuse again.
    if (tasks.some(task => task.writtenAt === writtenAt)) return

    const known = listOf(projection.tasks).map(recordOf)
    for (const task of tasks) {
      const isThere = known.some(other => other.id === task.id || isStored(task, other))
      const isDone = isThere || (await create(task))
      await held.change(all =>
        isDone
          ? all.filter(({ id }) => id !== task.id)
          : all.map(other => (other.id === task.id ? { ...other, writtenAt } : other)),
      )
    }
  }

  async function create(task: HeldTask): Promise<boolean> {
    const { ok, task_id: taskId } = await run(task.root, newArgs(task))
    if (ok && task.note) await run(task.root, sayArgs({ ...task, taskId }))
    return ok === true
  }

  return {
    /** Never fails: the task is written already. */
    hold: (task: HeldTask): Promise<unknown> => held.change(all => [...all, task]).catch(() => {}),

    /** Never fails: whatever is left is tried again once the tool has written. */
    giveBack: (root: string): Promise<void> => share(root, () => giveBack(root)).catch(() => {}),
  }
}
