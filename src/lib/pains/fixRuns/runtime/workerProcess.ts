/** One worker from start to end, within its time limits. Only its progress lines are read. */
import type { ChildProcess } from 'node:child_process'
import { messageOf } from '../../../base/errors'
import { hasText, recordOf } from '../../../base/json/fields'
import { jsonOf } from '../../../base/json/json'
import { readLines } from '../../../base/process/readLines'
import { spawnTied } from '../../../base/process/tiedChild'
import type { Progress, RunRecord } from '../job'
import { isStage } from '../stages'
import type { RunFiles } from './runFiles'
import { terminateTree } from './terminateTree'

const MOST_ATTEMPTS = 3
const LONGEST_LINE = 128_000
const LONGEST = { message: 1500, taskId: 300, buildEngine: 300, reviewEngine: 300, commit: 300 }

const TIME_IS_UP = {
  attempt: 'The fix attempt reached its time limit. Retained work needs review before retrying.',
  total: 'The fix reached its total time limit across attempts. Retained work needs review before retrying.',
  landing:
    'The fix reached its time limit during landing. Publication may already have completed; check main before retrying.',
}

export interface WorkerLaunch {
  command: string
  workerPath: string
  env: NodeJS.ProcessEnv
  /** The limit for one attempt. */
  timeoutMs: number
}

/** Settles when the worker has exited and the run has ended. */
export async function runWorker(run: RunRecord, files: RunFiles, launch: WorkerLaunch): Promise<void> {
  let ending: string
  try {
    const { child } = spawnTied(launch.command, [launch.workerPath, '--job', files.jobFileOf(run)], {
      cwd: run.projectPath,
      env: { ...process.env, ...launch.env },
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    ending = await follow(child, run, files, launch.timeoutMs)
  } catch (error) {
    ending = `The fix could not start: ${messageOf(error)}`
  }
  run.pid = undefined
  await Promise.all([files.block(run, ending), files.save(run)])
}

/** Returns the message for the person, used unless the worker has reported an end itself. */
async function follow(child: ChildProcess, run: RunRecord, files: RunFiles, timeoutMs: number) {
  const attempts = new Set<string>()
  let isOver = false
  // A failure to save is ignored: the record in memory has the change, and the last save reports a failure.
  const tell = (change?: () => Progress) => files.save(run, change).catch(() => {})

  run.pid = child.pid
  let saving = tell()
  const timers: NodeJS.Timeout[] = []
  const end = await new Promise<{ words: string } | { limit: 'attempt' | 'total' }>(resolve => {
    const attemptTimer = setTimeout(resolve, timeoutMs, { limit: 'attempt' })
    timers.push(attemptTimer, setTimeout(resolve, MOST_ATTEMPTS * timeoutMs, { limit: 'total' }))

    function take(line: string) {
      const progress = !isOver && progressOf(line, run.runId)
      if (!progress) return
      const { stage, taskId } = progress
      if (stage === 'building' && hasText(taskId) && !attempts.has(taskId)) {
        attempts.add(taskId)
        if (attempts.size > 1 && attempts.size <= MOST_ATTEMPTS) attemptTimer.refresh()
      }
      saving = tell(() => progress)
    }

    if (child.stdout) readLines(child.stdout, take, { longest: LONGEST_LINE })
    child.stderr?.resume()
    child.on('error', error => resolve({ words: `The fix process failed: ${error.message}` }))
    child.on('close', code => resolve({ words: `The fix exited before verified completion (exit ${code}).` }))
  })
  isOver = true
  timers.forEach(clearTimeout)
  if ('limit' in end) {
    // If this fails, the worker is killed anyway.
    await files.askToStop(run, 'timeout').catch(() => {})
    await terminateTree(child.pid)
  }
  await saving
  return 'limit' in end ? TIME_IS_UP[run.stage === 'landing' ? 'landing' : end.limit] : end.words
}

function progressOf(line: string, runId: string): Progress | undefined {
  const report = recordOf(jsonOf(line))
  if (report.nativeProblemLoop !== true || (report.runId ?? runId) !== runId) return undefined
  const texts = Object.entries(LONGEST).flatMap(([name, longest]) =>
    typeof report[name] === 'string' ? [[name, report[name].slice(0, longest)]] : [],
  )
  return { ...Object.fromEntries(texts), ...(isStage(report.stage) && { stage: report.stage }) }
}
