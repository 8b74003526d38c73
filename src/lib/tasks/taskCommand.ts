/** The one place that runs `nuvro task …`. The tool's JSON is passed on, with its own `ok` for callers to read. */
import { join } from 'node:path'
import { refuse } from '../base/answers'
import { messageOf } from '../base/errors'
import { type Fields, recordOf, textOf } from '../base/json/fields'
import { jsonOf } from '../base/json/json'
import type { RunProcessCapture } from '../base/process/runProcessCapture'
import type { NuvroCli } from '../productCli/nuvroCli'
import { mkdir } from '../projects/ownFiles'
import { TASK_PROJECTION_SCHEMA } from './projection/taskProjection'

const READ_VERBS = ['page', 'show', 'current', 'queue', 'ls', 'list', 'status', 'search']

/** The answer to a change holds the whole projection, and is useless if its beginning is cut off. */
const LONGEST_ANSWER = 32_000_000
const LONGEST_ERROR = 200_000

export interface TaskCommandNeeds {
  nuvroCli: Pick<NuvroCli, 'launchIn'>
  runProcessCapture: RunProcessCapture
  safeTaskProjectPathAsync: (path: unknown) => Promise<string | null>
}

export type RunNuvroTaskCommand = (projectPath: string, args: string[]) => Promise<Fields>

export function createTaskCommand(needs: TaskCommandNeeds): RunNuvroTaskCommand {
  const { nuvroCli, runProcessCapture, safeTaskProjectPathAsync } = needs

  return async function runNuvroTaskCommand(projectPath, args) {
    const root = await safeTaskProjectPathAsync(projectPath)
    if (!root) return refuse('invalid project')
    const launch = await nuvroCli.launchIn(root, ['task', ...args]).catch(messageOf)
    if (typeof launch === 'string') return refuse(launch)
    await mkdir(join(root, 'nuvro'), { recursive: true })
    const isRead = READ_VERBS.includes(args[0] ?? '')
    const { status, stdout, stderr, error, timedOut } = await runProcessCapture(launch.command, launch.args, {
      cwd: root,
      env: { ...launch.env, NUVRO_SKIP_UPDATE_CHECK: '1' },
      timeoutMs: isRead ? 15_000 : 45_000,
      forceKillAfterMs: 2000,
      maxOutput: LONGEST_ANSWER,
    })
    // A change may have been written before the tool was stopped: nobody may repeat it blindly.
    if (timedOut) return { ...refuse(error || 'task command timed out'), timedOut, uncertainCommit: !isRead }
    if (error) return refuse(error)
    if (status !== 0)
      return refuse((stderr.trim() || stdout.trim()).slice(-LONGEST_ERROR) || `nuvro task exited ${status}`)
    const answer = jsonOf(stdout.trim() || '{}')
    if (answer !== undefined) return compactNuvroTaskCommandResult(recordOf(answer))
    // After a good end a change is probably stored, whatever was printed.
    const unreadable = refuse(`invalid nuvro task output: ${stdout.slice(0, 300)}`)
    return isRead ? unreadable : { ...unreadable, uncertainCommit: true }
  }
}

function compactNuvroTaskCommandResult(answer: Fields): Fields {
  const { schema, tasks, generated_at = null, workspace_root = null } = recordOf(answer.projection)
  if (schema !== TASK_PROJECTION_SCHEMA || !Array.isArray(tasks)) return answer
  const counts = new Map<string, number>()
  for (const task of tasks) {
    const status = textOf(recordOf(task).status) || 'unknown'
    counts.set(status, (counts.get(status) ?? 0) + 1)
  }
  const statuses = Object.fromEntries(counts)
  return { ...answer, projection_summary: { generated_at, workspace_root, tasks: tasks.length, statuses } }
}
