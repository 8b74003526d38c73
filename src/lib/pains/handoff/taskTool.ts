/** A handoff's task, through the command-line tool. If this fails, the owner still gets the line in their inbox. */
import { type Fields, listOf, recordOf } from '../../base/json/fields'
import { lineStart } from '../../base/text/plainText'
import { parseJsonOut } from '../../productCli/cliJsonOutput'
import type { NuvroCli } from '../../productCli/nuvroCli'
import type { Handoff, TaskLink } from './handoffState'
import { taskTexts } from './texts'

const TASK_TAG = 'pain-handoff'
const TIMEOUT_MS = 60_000

export type TaskTool = ReturnType<typeof createTaskTool>

export function createTaskTool(spawnNuvroCliAsync: NuvroCli['spawnNuvroCliAsync']) {
  return (root: string) => {
    /** Empty if the tool fails. */
    async function run(...args: string[]): Promise<Fields> {
      const { ok, stdout } = await spawnNuvroCliAsync(args, { cwd: root, timeoutMs: TIMEOUT_MS })
      return recordOf(ok && parseJsonOut(stdout))
    }

    const onTask = async (task: TaskLink | null, verb: string, ...args: string[]): Promise<Fields> =>
      task ? run('task', verb, task.ref, ...args) : {}

    return {
      async delegate(handoff: Handoff): Promise<TaskLink | null> {
        const texts = taskTexts(handoff)
        const options = {
          '--to': handoff.owner,
          '--tag': TASK_TAG,
          '--what-changes': texts.whatChanges,
          '--why-it-matters': texts.whyItMatters,
          '--done-looks-like': texts.doneLooksLike,
          '--verify': texts.verify,
        }
        const answer = await run('task', 'delegate', texts.title, ...Object.entries(options).flat(), '--json')
        const task = recordOf(answer.task)
        const id = answer.task_id || task.id
        return id ? { id: String(id), ref: String(task.display_id || id) } : null
      },

      note: ({ task }: Handoff, text: string) => onTask(task, 'note', lineStart(text, 900)),

      backlog: (task: TaskLink | null, reason: string) => onTask(task, 'backlog', '--reason', reason),

      reopen: ({ task }: Handoff, reason: string) =>
        onTask(task, 'reopen', '--reason', lineStart(reason, 600)),

      events: async ({ task }: Handoff) =>
        listOf((await onTask(task, 'show', '--json')).events).map(recordOf),

      /** Later changes to landed work. */
      revisions: async (days: number) =>
        listOf((await run('improve', 'revisions', '--json', '--days', `${days}`)).revisions).map(recordOf),
    }
  }
}
