/** The loop changes tasks and missions only through the command-line tool, which owns their files. */
import { stripVTControlCharacters } from 'node:util'
import { type Fields, firstText, recordOf, textOf } from '../../../base/json/fields'
import { jsonOf } from '../../../base/json/json'
import type { ProcessCapture } from '../../../base/process/runProcessCapture'
import { taskRefFrom, taskText } from '../runner/taskRules'
import { type ScriptHost, truncateOutput } from '../scriptHost'
import { actionFailure } from './failures'

/** The member who takes the tasks that the loop makes for nobody in particular. */
export const DEFAULT_OWNER = 'dozadur-irerod'

/** Ten failures must fit into the one line that a pass answers with. */
const LONGEST_DETAIL = 2000

export type NuvroCalls = ReturnType<typeof createNuvroCalls>

export function createNuvroCalls(projectPath: string, host: ScriptHost, tasks: Fields[] = []) {
  async function runNuvro(args: string[], timeoutMs = 30_000): Promise<Fields> {
    const run = await host.run(host.nuvroWords(args), { cwd: projectPath, timeoutMs })
    if (run.ok) return answerOf(run.stdout)
    const { stdout, stderr } = run
    const detail = stderr.trim() || stdout.trim() || (run.timedOut ? '' : run.error)
    const words = [
      `nuvro ${args.join(' ')} failed`,
      whyOf(run, timeoutMs),
      truncateOutput(detail, LONGEST_DETAIL),
    ]
    throw actionFailure(words.filter(Boolean).join(': '), { stdout, stderr })
  }

  const runNuvroTask = (...args: string[]) => runNuvro(['task', ...args])

  const note = (taskId: string, ...lines: string[]) =>
    runNuvroTask('say', idArgument(taskId), lines.join('\n').trim(), '--as', 'nuvro', '--json')

  return {
    runNuvro,
    runNuvroTask,

    /** `what` is for the error, if the tool doesn't say which task it made. */
    async createTask(what: string, verb: 'new' | 'delegate', title: string, ...options: string[]) {
      const answer = await runNuvroTask(verb, title, ...options, '--json')
      const taskId = firstText(answer, ['task_id', 'id']) || textOf(recordOf(answer.task).id)
      if (!taskId) throw new Error(`${what} task id missing for ${title}`)
      return { taskId, taskRef: taskRefFrom(answer, taskId) }
    },

    note,

    /** Or every pass would add the same note to a task. */
    async noteOnce(taskId: string, ...lines: string[]): Promise<void> {
      const task = tasks.find(({ id }) => id === taskId)
      if (!task || !taskText(task).includes(lines[0]!)) await note(taskId, ...lines)
    },

    claim: (taskId: string) => runNuvroTask('claim', idArgument(taskId), '--as', DEFAULT_OWNER, '--json'),
  }
}

/** Ids come from the project's files. With a leading hyphen the tool would read an option. */
export function idArgument(id: string): string {
  if (id.startsWith('-')) throw new Error(`invalid id ${id}`)
  return id
}

function answerOf(stdout: string): Fields {
  if (!stdout.trim()) return {}
  const plain = stripVTControlCharacters(stdout)
  const answer = jsonOf(stdout) ?? jsonOf(plain.slice(plain.indexOf('{'), plain.lastIndexOf('}') + 1))
  return answer === undefined ? { raw: stdout } : recordOf(answer)
}

const whyOf = ({ timedOut, signal, status }: ProcessCapture, timeoutMs: number): string =>
  timedOut || signal ? `timed out after ${timeoutMs}ms (signal ${signal ?? 'none'})` : `exit ${status}`
