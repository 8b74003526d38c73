import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ambientJobsAtWork } from '../../../../test/support/ambientJobsAtWork'
import { answerOrRefuse } from '../../base/answers'
import type { Fields } from '../../base/json/fields'
import { TEAM_NOT_TRUSTED } from '../../security/folderTrust/folderTrust'
import { readJsonl } from '../learning/dayFiles'
import type { JobOperations } from './operations'

const LEASE = '.nuvro/state/member-loops/generalist.lock.json'
const STOP = '.nuvro/state/member-loops/generalist.stop.json'
const lease = (pid = process.pid) => JSON.stringify({ pid, expires_at_ms: Date.now() + 600_000 })

/** For decisions of the bridge alone: the tool isn't run. */
function withoutTool(operations: JobOperations) {
  vi.spyOn(operations, 'readJobReceipt').mockResolvedValue({ task: null, receipt: null })
  const launch = vi.spyOn(operations, 'startJobMember').mockResolvedValue({ ok: true })
  // The bridge looks for itself every few seconds, and takes a job for lost whose run has gone.
  vi.spyOn(operations, 'isJobAtWork').mockImplementation(({ id }) =>
    launch.mock.calls.some(([, job]) => job.id === id),
  )
  return {
    launch,
    create: vi
      .spyOn(operations, 'createJobTask')
      .mockImplementation(async (_, { id }) => ({ ok: true, task_id: id })),
    delegate: vi.spyOn(operations, 'delegateJobTask').mockResolvedValue({ ok: true }),
  }
}

test('heard work becomes a task, one run of its owner, and after a restart a job that is done', async () => {
  const first = ambientJobsAtWork()
  const { root, nightRoot, jobs, tool, untilSaved } = first
  await first.start()
  jobs.queueDeepJobs([{ title: 'Fix the css of the login page' }], {
    line: 'fix the css',
    previous_lines: [],
    p: 0.9,
  })
  await untilSaved(saved =>
    expect(saved).toMatchObject([{ status: 'review', owner: 'designer', error: null }]),
  )

  const { taskId = '', missionId, outcomeId } = first.saved()[0]!
  expect(first.commands()).toEqual(['task new', 'task plan', 'task do', 'mission start', 'member run'])
  const [mission, run] = ['start', 'run'].map(verb => tool.calls().find(({ args }) => args[1] === verb)!.args)
  expect(mission!.slice(3).join(' ')).toBe(
    `--owner designer --task ${taskId} --runner claude --max-ticks 1 --max-wall 600 --no-verify --worktree --json --model opus`,
  )
  expect(run!.join(' ')).toBe(
    `member run designer --mission ${missionId} --max-ticks 1 --max-wall 600 --no-drain --json`,
  )
  expect(first.runs.memberRuns.all().length).toBe(0)
  expect(await first.learning.itemsFor(first.today.date)).toMatchObject([
    { id: outcomeId, kind: 'job', probability: 0.9 },
  ])
  jobs.close()

  const restarted = ambientJobsAtWork({ root, nightRoot })
  const spend = (ts: number) => `${JSON.stringify({ ts, credits: 2, meta: { taskId } })}\n`
  restarted.write({ 'ledger.jsonl': spend(1) + spend(Date.now()) })
  const proof = `npm test passed. Receipt: nuvro/runs/task-${taskId}.json`
  restarted.tool.answer({ 'task show': { prints: { id: taskId, status: 'done', review: { proof } } } })
  await restarted.jobs.refreshJobs({ minAgeMs: 600_000 })
  expect(restarted.day.state.jobs).toMatchObject([{ status: 'review' }])
  await restarted.jobs.refreshJobs()
  expect(restarted.saved()).toMatchObject([{ status: 'done', proof, actualCredits: 2 }])
})

test('heard work waits while its teammate may spend nothing', async () => {
  const { jobs, start, untilSaved, write } = ambientJobsAtWork()
  const limit = (dailyCapUsd: number) =>
    write({ '.nuvro/state/member-loops.json': JSON.stringify({ members: { designer: { dailyCapUsd } } }) })
  limit(0)
  await start()
  jobs.queueDeepJobs([{ title: 'Fix the css of the login page' }])
  const error = 'Spending is off for this teammate. Raise it in Manage teammate.'
  await untilSaved(saved => expect(saved).toMatchObject([{ status: 'queued', owner: 'designer', error }]))
  limit(5)
  await jobs.refreshJobs()
  await untilSaved(saved => expect(saved).toMatchObject([{ status: 'review', error: null }]))
})

test('a teammate whose folder the person doesn’t trust starts on nothing that was heard', async () => {
  const { jobs, start, commands, untilSaved } = ambientJobsAtWork({ isTrusted: false })
  await start()
  jobs.queueDeepJobs([{ title: 'Fix the css of the login page' }])
  await untilSaved(saved =>
    expect(saved).toMatchObject([{ status: 'failed', owner: 'designer', error: TEAM_NOT_TRUSTED }]),
  )
  expect(commands()).toEqual(['task new', 'task plan', 'task do'])
})

test('what reaches outward, or what its owner must ask about, waits for a yes', async () => {
  const { jobs, operations, start, stop, untilSaved, tool, today } = ambientJobsAtWork()
  const { create, launch } = withoutTool(operations)
  create.mockRestore()
  await start()
  jobs.queueDeepJobs([
    { title: 'Email Bob the invoice', estimateCredits: 1.26 },
    { title: 'Restyle the css' },
  ])
  await untilSaved(saved => expect(saved[1]!.taskId).toBeDefined())
  const asked = tool.calls().map(({ args }) => args.join(' '))
  expect(asked.filter(line => line.includes('--tag needs-human'))).toHaveLength(2)
  expect(asked[1]).toContain('Blocked: needs your yes before delegation.\nEstimated credits: 1.3')
  expect((await readJsonl<Fields>(today.jobs)).map(row => row.type)).toEqual([
    'night_job_flagged',
    'night_job_queued',
  ])
  expect(launch).not.toHaveBeenCalled()

  const refusal = { ok: false, error: 'job is not awaiting approval' }
  expect(await jobs.approveJob('night-job-2')).toEqual({ ok: true })
  expect(await jobs.approveJob('night-job-2')).toEqual(refusal)
  stop()
  expect(await jobs.approveJob('night-job-1')).toEqual(refusal)
  expect(launch).toHaveBeenCalledOnce()
})

test('a session queues a title once and twenty in all, and hands on no more than its cap', async () => {
  const { jobs, operations, start, untilSaved, saved } = ambientJobsAtWork()
  const { create, delegate } = withoutTool(operations)
  let claimWasSaved = false
  create.mockResolvedValueOnce({ ok: false, error: 'no store' })
  delegate.mockImplementationOnce(async () => {
    claimWasSaved = Boolean(saved()[1]!.claimedAt)
    return { ok: false }
  })
  await start({ maxDelegatedJobs: 2 })
  const proposals = Array.from({ length: 21 }, (_, n) => ({ title: `Note ${n}` }))
  expect(jobs.queueDeepJobs(proposals, { line: 'maybe someday', previous_lines: [] })).toEqual([])
  expect(jobs.queueDeepJobs([null, { title: ' ' }, { title: 'note 0!' }, ...proposals])).toHaveLength(20)
  await untilSaved(all => expect(all[19]!.taskId).toBeDefined())
  expect(
    saved()
      .slice(0, 5)
      .map(({ status, error }) => error ?? status),
  ).toEqual(['no store', 'Delegation failed', 'delegated', 'delegated', 'queued'])
  expect(claimWasSaved).toBe(true)
})

test('a job waits for a busy owner, starts when they are free, and says so when listening stopped first', async () => {
  const { jobs, operations, start, stop, write, untilSaved } = ambientJobsAtWork()
  withoutTool(operations)
  await start()
  write({ [LEASE]: lease() })
  jobs.queueDeepJobs([{ title: 'One' }])
  await untilSaved(([one]) =>
    expect(one!.error).toBe('generalist is busy with other work, so this waits its turn'),
  )
  const killed = spawnSync('true').pid
  write({ [LEASE]: lease(killed) })
  await jobs.refreshJobs()
  await untilSaved(([one]) => expect(one).toMatchObject({ status: 'delegated', error: null }))

  write({ [LEASE]: lease() })
  jobs.queueDeepJobs([{ title: 'Two' }])
  await untilSaved(([, two]) => expect(two!.waitingOn).toBe('owner_busy'))
  stop()
  await untilSaved(([, two]) => expect(two!.error).toContain('was busy when listening stopped'))
})

test('jobs of earlier sessions are looked at ever more seldom, also after a private session', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  const { jobs, operations, start, stop, day, nightRoot } = ambientJobsAtWork()
  const read = vi.spyOn(operations, 'readJobReceipt').mockResolvedValue({ task: null, receipt: null })
  await start({ privateMode: true })
  await jobs.refreshJobs()
  stop()
  onTestFinished(() => void vi.useRealTimers())
  const ago = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()
  const job = (id: string, at: string) => ({ id, title: id, status: 'needs_user', sessionAt: at, taskId: id })
  day.state.jobs.push(
    ...[1500, 5, 0.1].map(hours => ({ ...job(`${hours} h`, ago(hours)), projectPath: nightRoot })),
  )
  const looksAt = () => read.mock.calls.splice(0).map(([, { id }]) => id)
  await jobs.refreshJobs()
  expect(looksAt()).toEqual(['1500 h', '5 h', '0.1 h'])
  vi.advanceTimersByTime(61_000)
  await vi.waitFor(() => expect(looksAt()).toEqual(['0.1 h']))
})

test('a run that ends in a later session leaves its jobs alone, and is never told as done', async () => {
  const { jobs, operations, start, stop, untilSaved, day, saved } = ambientJobsAtWork()
  const { launch } = withoutTool(operations)
  await start()
  jobs.queueDeepJobs([{ title: 'One' }])
  await untilSaved(([one]) => expect(one!.status).toBe('delegated'))
  stop()
  await start({ projectPath: null })
  jobs.queueDeepJobs([{ title: 'One' }])
  launch.mock.calls[0]![2].onFinished()
  await untilSaved(([one]) => expect(one!.checkedAt).toBeDefined())
  day.save()
  await day.written()
  const error = 'The member run ended; waiting for durable task proof'
  expect(saved()).toMatchObject([{ status: 'unverified', error }, { status: 'queued' }])
})

test('a job whose run ended with the application is not told as running', async () => {
  const first = ambientJobsAtWork()
  withoutTool(first.operations)
  await first.start()
  first.jobs.queueDeepJobs([{ title: 'One' }])
  await first.untilSaved(([one]) => expect(one!.status).toBe('delegated'))
  first.jobs.close()

  const restarted = ambientJobsAtWork(first)
  withoutTool(restarted.operations)
  await restarted.jobs.refreshJobs()
  expect(restarted.saved()).toMatchObject([{ status: 'unverified', runFinishedAt: expect.any(String) }])
})

test.each([
  ['listening stops', 'Listening stopped before the task could launch'],
  ['another run begins', 'Owner started other work before launch'],
  ['the mission is not ours', 'Mission did not bind the ambient task'],
])('when %s during the preparation, nothing starts and a stop request stays', async (what, error) => {
  const { root, operations, runs, tool, write, commands } = ambientJobsAtWork()
  const job = { id: '1', title: 'One', status: 'queued', sessionAt: '', owner: 'generalist', taskId: 'T' }
  let isCurrent = true
  write({ [STOP]: '{}' })
  if (what.includes('not ours'))
    tool.answer({ 'mission start': { prints: { mission: { id: 'm', owner: 'designer', task_ids: ['T'] } } } })
  const started = operations.startJobMember(root, job, {
    isCurrent: () => isCurrent,
    onFinished() {},
    onAllowed() {},
    async onPrepared() {
      expect(await operations.jobOwnerBusy(root, { ...job, taskId: 'other' })).toBe('loop')
      if (what === 'listening stops') isCurrent = false
      else write({ [LEASE]: lease() })
    },
  })
  expect(await answerOrRefuse(() => started)).toMatchObject({ ok: false, error })
  expect([commands(), runs.memberRuns.all().length, existsSync(join(root, STOP))]).toEqual([
    ['mission start'],
    0,
    true,
  ])
})
