/**
 * Tasks that were written into a project's projection while the command-line tool took none. The tool rewrites that
 * file from its own store, without them, so it gets each task once it works again.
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
  /** The `generated_at` of the projection that first held the task, or at the tool's last refusal. */
  writtenAt: string
}

/** By its title, in case the tool was stopped after storing the task. Older tasks may have the same title. */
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
    // The tool hasn't written since: no task is missing, and it would refuse the same ones again.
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

    /** Never fails: what is left is tried again after the tool's next write. */
    giveBack: (root: string): Promise<void> => share(root, () => giveBack(root)).catch(() => {}),
  }
}
