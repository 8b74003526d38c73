/**
 * Tasks that were written into a project's projection while the command-line tool took none. The tool writes that file
 * anew from its own store, which doesn't know them, so each is given to it once it works again.
 */
import { createFreshFlights } from '../../base/async/singleFlight'
import type { QueueFileOperation } from '../../base/files/fileQueue'
import { createJsonFile } from '../../base/files/jsonFile'
import { listOf, recordOf } from '../../base/json/fields'
import { readJsonFields } from '../../projects/ownFiles'
import { taskProjectionPath } from '../projection/taskProjection'
import type { RunNuvroTaskCommand } from '../taskCommand'
import { type CheckedNewTask, newArgs, sayArgs } from './taskArguments'

export type HeldTasks = ReturnType<typeof createHeldTasks>

interface HeldTask extends CheckedNewTask {
  root: string
  id: string
  /** The `generated_at` of the projection that it was written with. */
  writtenAt: string | undefined
}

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
    // The tool hasn't written since, so none is missing yet.
    if (projection.generated_at === tasks.at(-1)!.writtenAt) return

    const known = listOf(projection.tasks).map(recordOf)
    for (const task of tasks) {
      // By its title, where the tool was stopped after it had stored the task.
      const isThere = known.some(({ id, title }) => id === task.id || title === task.title)
      if (!isThere && !(await create(task))) return
      await held.change(all => all.filter(({ id }) => id !== task.id))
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

    /** Never fails: whatever is left is tried again when the tasks are next read. */
    giveBack: (root: string): Promise<void> => share(root, () => giveBack(root)).catch(() => {}),
  }
}
