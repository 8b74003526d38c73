/** A listening session in a project with a team, and the way from heard work to the tool's stand-in. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { createJobsBridge } from '../../src/lib/ambient/jobs/jobsBridge'
import { createJobOperations } from '../../src/lib/ambient/jobs/operations'
import { createAmbientLearning } from '../../src/lib/ambient/learning/learningStore'
import type { StartOptions } from '../../src/lib/ambient/service/contract'
import { dayFolder, nightDateKey } from '../../src/lib/ambient/service/day/dayFolder'
import type { SavedJob } from '../../src/lib/ambient/service/day/dayState'
import { createDayStore } from '../../src/lib/ambient/service/day/dayStore'
import { newSession } from '../../src/lib/ambient/service/session'
import { readSettings } from '../../src/lib/ambient/service/settings'
import { createRunningWork } from '../../src/lib/application/requests/runningWork'
import { createRuns } from '../../src/lib/application/requests/runs'
import { createFileQueue } from '../../src/lib/base/files/fileQueue'
import { createRunEvents } from '../../src/lib/members/loops/runEvents'
import { createStartWork } from '../../src/lib/members/startWork'
import { createHeldTasks } from '../../src/lib/tasks/requests/heldTasks'
import { createTaskRequests } from '../../src/lib/tasks/requests/taskRequests'
import { createTaskCommand } from '../../src/lib/tasks/taskCommand'
import { writeTree } from './cloudFolders/trees'
import { nuvroCliAtWork } from './nuvroCliAtWork'
import { temporaryFolder } from './temporaryFolder'
import { trustedFolder } from './trustedFolder'

export function ambientJobsAtWork({
  root = temporaryFolder(),
  nightRoot = temporaryFolder(),
  isTrusted = true,
} = {}) {
  const { tool, nuvroCli, runProcessCapture } = nuvroCliAtWork(nightRoot)
  const folderTrust = { ...trustedFolder, mayTeamWork: async () => isTrusted }
  const { queueFileOperation } = createFileQueue()
  const runningWork = createRunningWork()
  const [runs, learning] = [createRuns(runningWork), createAmbientLearning(nightRoot)]
  const day = createDayStore(queueFileOperation, Date.now)
  const today = dayFolder(nightRoot, nightDateKey())
  const write = (files: Record<string, string>) => writeTree(root, files)
  const safePath = async () => root
  let session = newSession('idle', readSettings({}), today)
  let sessions = 0

  write({
    'nuvro/team/generalist/MEMBER.md': '# Generalist\n',
    'nuvro/team/designer/MEMBER.md':
      '---\nrole: CSS\nagent: claude\nmodel: opus\napproval-required: [restyle]\n---\n',
  })
  const runNuvroTaskCommand = createTaskCommand({
    nuvroCli,
    runProcessCapture,
    safeTaskProjectPathAsync: safePath,
  })
  const tasks = createTaskRequests({
    runNuvroTaskCommand,
    safeProjectPathAsync: safePath,
    discoveryRoots: [],
    heldTasks: createHeldTasks(
      join(root, 'held.json'),
      createFileQueue().queueFileOperation,
      runNuvroTaskCommand,
    ),
  })
  const operations = createJobOperations({
    ...{ runs, nuvroCli, runNuvroTaskCommand },
    startWork: createStartWork({ isLocked: () => false, folderTrust }),
    createTaskFromPayload: tasks.createTaskFromPayload,
    streamMemberLoopLines: createRunEvents({ push() {}, logTelemetry() {} }).streamMemberLoopLines,
    firstPage: () => null,
    ledgerFile: join(root, 'ledger.jsonl'),
  })
  const jobs = createJobsBridge(
    { day, session: () => session, emit() {}, log() {} },
    {
      ...{ nightRoot, queueFileOperation, learning, operations },
      classifyAmbientIntent: ({ line }) => ({ captureOnly: line.includes('maybe someday') }),
    },
  )
  onTestFinished(async () => {
    session.state = 'idle'
    jobs.close()
    await Promise.all([runningWork.endAll(), day.written(), learning.state()])
  })

  const saved = (): SavedJob[] => JSON.parse(readFileSync(today.state, 'utf8')).jobs

  return {
    ...{ root, nightRoot, today, day, jobs, operations, runs, learning, tool, write, saved },
    /** The tool's calls so far, as two words each, without reads. */
    commands: () =>
      tool.calls().flatMap(({ args }) => (args[1] === 'show' ? [] : args.slice(0, 2).join(' '))),
    /** Until the day's file says so. */
    untilSaved: (check: (jobs: SavedJob[]) => unknown) =>
      vi.waitFor(() => check(saved()), { timeout: 30_000 }),

    async start(options: StartOptions = {}) {
      session = {
        ...newSession('starting', readSettings({ projectPath: root, ...options }), today),
        state: 'listening',
      }
      session.startedAt = new Date(Date.now() + sessions++).toISOString()
      await day.load(today)
      jobs.start(session)
    },

    stop() {
      session.state = 'idle'
      jobs.stop(session)
    },
  }
}
