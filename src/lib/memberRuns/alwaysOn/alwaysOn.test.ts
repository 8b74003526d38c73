import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { type ScriptedTick, scriptTicks } from '../../../../test/fakes/operate/scriptTicks'
import { loopsAtWork, progressLine } from '../../../../test/support/loopsAtWork'
import { writeJsonAtomic } from '../../base/files/strictJson'
import type { ContinuousChoice } from '../../members/brain/memberEngines'
import { projectMemberLoopsStatePath } from '../loopFiles'
import { createAlwaysOn } from './alwaysOn'

const CODEX: ContinuousChoice = { ok: true, engine: 'codex', agent: 'codex', model: null }
const ending = (receipt: object): ScriptedTick => ({
  stderr: [progressLine('Working on: the beds')],
  payload: { schema: 'nuvro.member_operate.v1', ok: true, ...receipt },
})
const IDLE = ending({ status: 'idle' })
const worked = (useful_fingerprint: string) => ending({ status: 'operated', useful_fingerprint })
const until = (condition: () => unknown) => vi.waitFor(condition, { timeout: 15_000, interval: 20 })

/** Scout with the switch on, a real desk and real processes. Only the timers and the clock are the test's. */
async function scoutWhoKeepsWorking(plan: ScriptedTick[], row = {}) {
  const loops = loopsAtWork()
  const { root, runs, desks, page, tarquen } = loops
  await writeJsonAtomic(projectMemberLoopsStatePath(root), { members: { scout: { on: true, ...row } } })
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())

  const lines: unknown[] = []
  tarquen.onMemberOperateEvent(event => lines.push(event.line ?? event.progress?.text))
  const [logTelemetry, syncMemberAlwaysOnAgent] = [vi.fn(), vi.fn()]
  const agentStatus = vi.fn(async () => ({ agentSupported: true, agentInstalled: true }))
  const choice = vi.fn(async () => CODEX as ContinuousChoice)
  const postNextRun = vi.spyOn(desks.memberRunChat, 'postNextRun')
  const isTrusted = vi.fn(async () => true)
  const mayRun = vi.fn(async () => false)
  let now = Date.now()
  const alwaysOn = createAlwaysOn({
    runs,
    startTick: loops.startTick,
    events: loops,
    updateProjectMemberLoopsState: loops.updateProjectMemberLoopsState,
    watchMemberTickIfNeeded() {},
    memberContinuousChoice: choice,
    memberRunChat: desks.memberRunChat,
    postMemberNote: desks.postMemberNote,
    ensureAlwaysOnMemberMission: () => Promise.reject(new Error('The disk is full.')),
    findQv: async () => '/bin/qv',
    agents: { agentStatus, syncMemberAlwaysOnAgent },
    folderTrust: { isTrusted, mayRun },
    logTelemetry,
    now: () => now,
  })
  const status = () => alwaysOn.projectMemberAlwaysOnStatus(root, 'scout')

  return {
    ...desks,
    alwaysOn,
    runs,
    lines,
    choice,
    isTrusted,
    mayRun,
    status,
    agentStatus,
    syncMemberAlwaysOnAgent,
    started: scriptTicks(root, plan),
    arm: () => alwaysOn.rearmProjectMemberAlwaysOnLoops(root, page),
    check: () => alwaysOn.runMemberAlwaysOnTick(root, 'scout', page),
    release: () => writeFileSync(join(root, 'go'), ''),
    logged: () =>
      logTelemetry.mock.calls.map(([, fields]) => fields.engine ?? `${fields.outcome} ${fields.reason}`),
    /** Waits for the desk to say, for this time, when the next run comes. */
    async rests(time = 1) {
      await until(() => expect(postNextRun).toHaveResolvedTimes(time))
      return {
        text: postNextRun.mock.settledResults.at(-1)?.value,
        minutes: (postNextRun.mock.lastCall![0].nextAt! - now) / 60_000,
      }
    },
    async passInterval() {
      now += 15 * 60_000
      await vi.advanceTimersByTimeAsync(15 * 60_000)
    },
  }
}

test('runs follow each other while they change something; then the timer takes over', async () => {
  const scout = await scoutWhoKeepsWorking([worked('a'), worked('a'), IDLE])
  await scout.arm()
  expect(await scout.rests()).toMatchObject({ minutes: 15 })
  const flags = '--json --execute --confirm-autonomy-policy --keep-working --max-wall 21600 --agent codex'
  expect(scout.started()).toEqual(Array(2).fill(`scout ${flags}`))
  expect(scout.lines.slice(0, 3)).toEqual([
    'scout started working.',
    'Working on: the beds',
    'scout ended this run.',
  ])
  expect((await scout.texts())?.at(-1)).toMatch(/^Next run at /)
  expect(await scout.status()).toMatchObject({
    noProgressCount: 1,
    running: false,
    desktopSchedulerPid: process.pid,
    continuousChoice: CODEX,
    spend: { ok: true, capUsd: 5 },
  })

  await scout.arm()
  expect(scout.choice).toHaveBeenCalledTimes(2)
  await scout.passInterval()
  expect((await scout.rests(2)).text).toMatch(/^Nothing changed in the last 2 runs/)
  expect(scout.logged().slice(-2)).toEqual(['codex', 'no_change no_change'])
})

test('a switch that came with the folder asks first, counts as off until then, and keeps no team from showing', async () => {
  const scout = await scoutWhoKeepsWorking([IDLE])
  scout.isTrusted.mockResolvedValue(false)
  scout.agentStatus.mockResolvedValue({ agentSupported: true, agentInstalled: false })
  await scout.arm()
  await until(() => expect(scout.mayRun).toHaveBeenCalledOnce())
  expect([scout.runs.memberRuns.all().length, vi.getTimerCount()]).toEqual([0, 0])
  expect(await scout.status()).toMatchObject({ on: false })
  expect(scout.syncMemberAlwaysOnAgent).not.toHaveBeenCalled()

  scout.mayRun.mockResolvedValue(true)
  await scout.arm()
  await scout.rests()
  expect(scout.started()).toHaveLength(1)
  const on = { on: true, intervalMinutes: 15 }
  expect(scout.syncMemberAlwaysOnAgent).toHaveBeenCalledExactlyOnceWith(scout.root, 'scout', on)
})

test('checks that race start one run, and a request made meanwhile starts the next at once', async () => {
  const scout = await scoutWhoKeepsWorking([{ ...IDLE, until: 'go' }])
  await Promise.all([scout.arm(), scout.arm(), scout.arm().then(scout.check), scout.arm().then(scout.check)])
  expect(scout.runs.memberRuns.all().length).toBe(1)
  expect(await scout.check()).toMatchObject({ code: 'already_running', pid: expect.any(Number) })
  expect(await scout.status()).toMatchObject({ running: true, workingSince: expect.any(Number) })

  writeFileSync(scout.own('feedback.md'), '- [ ] Water the roses\n')
  scout.release()
  await scout.rests()
  expect(scout.started()).toHaveLength(2)
})

test('a start that was being prepared when the member was switched off spawns nothing', async () => {
  const scout = await scoutWhoKeepsWorking([IDLE], { dailyCapUsd: 3 })
  scout.choice.mockImplementation(() => scout.alwaysOn.switchOff(scout.root, 'scout').then(() => CODEX))
  await scout.arm()
  expect([scout.runs.memberRuns.all().length, vi.getTimerCount()]).toEqual([0, 0])
  expect(await scout.status()).toMatchObject({ on: false, lastTickAt: null, dailyCapUsd: 3 })
  expect(scout.syncMemberAlwaysOnAgent).toHaveBeenCalledWith(scout.root, 'scout', { on: false })
})

test('switches that came with a folder can all be put off', async () => {
  const scout = await scoutWhoKeepsWorking([IDLE])
  await scout.alwaysOn.switchAllOff(scout.root)
  await scout.arm()
  expect([await scout.status(), scout.started()]).toMatchObject([{ on: false }, []])
})

test('a run that closes after the switch went off leads to nothing', async () => {
  const scout = await scoutWhoKeepsWorking([{ ...worked('a'), until: 'go' }])
  await scout.arm()
  await scout.alwaysOn.switchOff(scout.root, 'scout')
  scout.release()
  await until(() => expect(scout.logged()).toHaveLength(2))
  expect(await scout.check()).toMatchObject({ ok: false, code: 'off' })
  expect(await scout.status()).toMatchObject({ keepWorking: null })
  expect(scout.choice).toHaveBeenCalledOnce()
})

test('with spending off the member holds, says why, and keeps the background agent quiet', async () => {
  const scout = await scoutWhoKeepsWorking([IDLE], { dailyCapUsd: 0 })
  await scout.arm()
  await scout.check()
  expect(await scout.texts()).toEqual([
    'I am holding for now: Spending is off for this teammate. Raise it in Manage teammate.',
  ])
  expect(scout.logged()).toEqual(['held budget_hold', 'held budget_hold'])
  expect((await scout.status()).lastTickAt).toBeTruthy()
})

test('failed starts back off, however many requests stand open, until the person adds one', async () => {
  const scout = await scoutWhoKeepsWorking([{ code: 1, stderr: ['Error: it broke'] }])
  const requests = Array.from({ length: 70 }, (_, number) => `- [ ] Bed ${number}\n`).join('')
  writeFileSync(scout.own('feedback.md'), requests)
  scout.choice.mockResolvedValue({ ok: false, error: 'The selected model is invalid. Choose a model again.' })
  await scout.arm()
  for (const time of [2, 3]) {
    await scout.passInterval()
    await scout.rests(time)
  }
  expect(await scout.rests(3)).toEqual({ text: expect.stringMatching(/^Could not start: /), minutes: 30 })
  expect(await scout.check()).toMatchObject({
    code: 'armed_waiting',
    reason: expect.stringContaining('last 3 runs'),
  })
  expect(scout.logged().slice(-2)).toEqual(['failed_to_start model_invalid', 'held failure_backoff'])

  scout.choice.mockResolvedValue({ ok: true, engine: 'nuvro2-pro', agent: 'nuvro', model: 'pro' })
  writeFileSync(scout.own('feedback.md'), `${requests}- [ ] Try again\n`)
  expect(await scout.check()).toMatchObject({ engine: 'nuvro' })
  await scout.rests(4)
  expect(scout.started()[0]).toMatch(/--agent nuvro --model pro --qv-bin .bin.qv$/)
  expect((await scout.status()).keepWorking).toMatchObject({
    failStreak: 4,
    lastOutcomeKey: expect.stringContaining('exit_before_report'),
  })
})

test.each([
  ['claude', 2],
  ['nuvro', 1],
])('at the usage limit of %s there are %i runs before the member rests', async (engine, count) => {
  const scout = await scoutWhoKeepsWorking([ending({ status: 'rate_limited', agent: { engine } })])
  await scout.arm()
  await scout.rests()
  expect(scout.started()).toHaveLength(count)
  expect((await scout.status()).engineLimit).toMatchObject({ engine })
})

test('a first check that throws is told and leaves the timer running; a member who has gone is not armed', async () => {
  const scout = await scoutWhoKeepsWorking([IDLE])
  const profile = readFileSync(scout.own('MEMBER.md'))
  rmSync(scout.own('MEMBER.md'))
  await scout.arm()
  expect(vi.getTimerCount()).toBe(0)

  writeFileSync(scout.own('MEMBER.md'), profile)
  scout.choice.mockRejectedValueOnce(new Error('Could not read the saved teammate engine.'))
  await expect(scout.arm()).rejects.toThrow('Could not read')
  expect(await scout.status()).toMatchObject({
    lastError: expect.stringContaining('Could not read'),
    lastTickAt: null,
  })
  await scout.passInterval()
  await scout.rests()
  expect(await scout.status()).toMatchObject({ lastError: null })

  await scout.alwaysOn.armMemberAlwaysOnLoop(scout.root, 'scout', undefined, 5000)
  expect(await scout.rests(2)).toMatchObject({ minutes: 1440 })
  expect(vi.getTimerCount()).toBe(1)
})
