/**
 * What can be asked about tasks through the command-line tool. A failed check is a refusal and starts nothing; the
 * tool's answer is passed on; a file that can't be written rejects.
 */
import { join } from 'node:path'
import type { Result } from '../../../types'
import { answerOrRefuse, refuse } from '../../base/answers'
import { isDirectoryAsync } from '../../base/files/fileProbes'
import { type Fields, recordOf, textOf } from '../../base/json/fields'
import { pathInsideRoot, resolveProjectDirectoryAsync } from '../../projects/projectPaths'
import { createDesktopTask } from '../projection/createDesktopTask'
import type { RunNuvroTaskCommand } from '../taskCommand'
import type { HeldTasks } from './heldTasks'
import {
  type CheckedNewTask,
  checkNewTask,
  newArgs,
  pageArgs,
  sayArgs,
  showArgs,
  stopArgs,
} from './taskArguments'

export interface TaskRequestsNeeds {
  runNuvroTaskCommand: RunNuvroTaskCommand
  safeProjectPathAsync: (path: unknown) => Promise<string | null>
  discoveryRoots: string[]
  heldTasks: HeldTasks
}

export function createTaskRequests(needs: TaskRequestsNeeds) {
  const { runNuvroTaskCommand: run, safeProjectPathAsync, discoveryRoots, heldTasks } = needs

  /** For a new task. `projectPaths.ts` tells how the checks of paths differ. */
  async function safeTaskCaptureProjectPathAsync(path: unknown): Promise<string | null> {
    const project = await safeProjectPathAsync(path)
    if (project) return project
    const folder = await resolveProjectDirectoryAsync(path)
    const isNear = folder && discoveryRoots.some(root => pathInsideRoot(folder, root))
    return isNear && (await isDirectoryAsync(join(folder, 'nuvro'))) ? folder : null
  }

  async function create(projectPath: string, task: CheckedNewTask): Promise<Fields> {
    const root = await safeTaskCaptureProjectPathAsync(projectPath)
    if (!root) return refuse('invalid project')
    const created = await run(root, newArgs(task))
    // The tool may have stored the task: the fallback would double it.
    if (created.uncertainCommit) return created
    if (!created.ok) {
      const written = createDesktopTask(root, task)
      if (!written.ok) return created
      const { task_id: id, projection } = written
      await heldTasks.hold({ ...task, root, id, writtenAt: projection.generated_at })
      return { ...written, desktop_fallback: true, cli_error: created.error || null }
    }
    // The task exists by now. After an error, the person would create it again.
    const noted: Fields =
      task.note && created.task_id
        ? await answerOrRefuse(() => run(root, sayArgs({ ...task, taskId: created.task_id })))
        : {}
    void heldTasks.giveBack(root)
    return noted.task ? { ...created, task: noted.task } : created
  }

  return {
    safeTaskCaptureProjectPathAsync,

    createTaskFromPayload: checkedRequest(checkNewTask, create),

    /** A request that is one run of the tool. */
    command: (argsOf: (asked: Fields) => string[]) => checkedRequest(argsOf, run),

    readTaskPage: checkedRequest(pageArgs, async (projectPath, args) => {
      const answer = await run(projectPath, args)
      if (answer.ok === false) return answer
      const isPage = recordOf(answer.page).schema === 'nuvro.task_page.v1'
      return isPage ? { ok: true, page: answer.page } : refuse('invalid task page output')
    }),

    readTaskDetail: checkedRequest(showArgs, async (projectPath, args) => {
      const answer = await run(projectPath, args)
      if (answer.ok === false) return answer
      return answer.id ? { ok: true, task: answer } : refuse('invalid task detail output')
    }),

    /** The task isn't stopped if the given reason can't be noted. */
    stopTask: checkedRequest(stopArgs, async (projectPath, { say, done }) => {
      const noted = say && (await run(projectPath, say))
      return noted && noted.ok !== true ? noted : run(projectPath, done)
    }),
  }
}

function checkedRequest<Plan>(
  check: (asked: Fields) => Plan,
  carryOut: (projectPath: string, plan: Plan) => Promise<Fields>,
) {
  return async (payload: unknown): Promise<Result & Fields> => {
    const asked = recordOf(payload)
    const checked = await answerOrRefuse(() => ({ ok: true as const, plan: check(asked) }))
    return checked.ok
      ? ((await carryOut(textOf(asked.projectPath), checked.plan)) as Result & Fields)
      : checked
  }
}
