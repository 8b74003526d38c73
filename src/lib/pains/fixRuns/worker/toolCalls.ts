/** The two calls of the command-line tool that a run needs: for the engines that build and review, and for its task. */
import { join } from 'node:path'
import { type Fields, listOf, recordOf, textOf } from '../../../base/json/fields'
import { extractJsonObject } from '../../../productCli/cliJsonOutput'
import { captured, requireSuccess } from '../commands'
import { DESKTOP_OWNER, type Job } from '../job'

export interface EnginePick {
  engine: string
  model: string
  effort?: string
  max_seconds: number
  prep: string
}

export const engineLabel = ({ engine, model }: EnginePick) => `${engine} · ${model}`

export function pickEngines(job: Job): { build: EnginePick; review: EnginePick } {
  const rows = listOf(callTool(job, 'Read the engine roster', 'engine', 'roster').jobs).map(recordOf)
  const [build, review] = [pick(rows, 'build'), pick(rows, 'review')]
  if (job.kind === 'app' && (build.engine !== 'codex' || review.engine !== 'claude'))
    throw new Error(
      'Local app builds need Codex to build and independent Claude to review. Configure the local engine roster first.',
    )
  if (build.engine === review.engine) throw new Error('Build and review must use independent engines.')
  return { build, review }
}

/** Returns the task's id. */
export function fileTask(job: Job, verifierCommand: string): string {
  const { problem, member, sourceMember, sourceThreadId } = job
  // The tool would read a title with a leading hyphen as an option.
  const title = problem.replace(/^[-\s]+/, '').slice(0, 150)
  const note = `Native fix from teammate ${sourceMember || member} in conversation ${sourceThreadId}. Acceptance: ${problem}. Check: ${verifierCommand}`
  const options = ['--to', member || DESKTOP_OWNER, '--via', 'local', '--note', note]
  const answer = callTool(job, 'Capture the flagged problem', 'task', 'delegate', title, ...options)
  const taskId = answer.task_id || recordOf(answer.task).id
  if (!taskId) throw new Error('Task capture returned no durable task identifier.')
  return String(taskId)
}

function pick(rows: Fields[], role: string): EnginePick {
  const row = rows.find(({ job }) => job === role) ?? {}
  const effective = recordOf(row.now_runs || row.runs)
  const [engine, model, effort] = ['engine', 'model', 'effort'].map(name =>
    textOf(effective[name] || row[name]),
  )
  if (!engine || !model)
    throw new Error(`The ${role} roster needs an available engine and its effective model.`)
  return {
    engine,
    model,
    effort: effort || undefined,
    max_seconds: Number(row.max_seconds) || 900,
    prep: textOf(row.prep),
  }
}

function callTool({ cliRoot, projectPath }: Job, operation: string, ...args: string[]): Fields {
  const spawnOptions = { cwd: projectPath, timeout: 180_000 }
  const run = captured(process.execPath, [join(cliRoot, 'bin/nuvro'), ...args, '--json'], spawnOptions)
  const answer = extractJsonObject(requireSuccess(run, operation))
  if (!answer) throw new Error(`${operation} failed: the Nuvro CLI printed no JSON.`)
  return answer
}
