import { EventEmitter } from 'node:events'
import { PassThrough } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { DESK, room, said } from '../../../../test/support/desksAtWork'
import { loopsAtWork } from '../../../../test/support/loopsAtWork'
import { createRests } from '../../ambient/service/deep/rests'
import { HOUR_MS, MINUTE_MS } from '../../base/durations'
import { writeJsonAtomic } from '../../base/files/strictJson'
import { createHeartbeat } from '../../feed/heartbeat'
import { localSource } from '../../feed/source'
import type { Worker } from '../../members/loops/worker'
import { createStartTick } from '../../members/operate/startTick'
import type { StartWork } from '../../members/startWork'
import { runCadence } from '../../teamHub/loop/cadence/cadence'
import type { ScriptHost } from '../../teamHub/loop/scriptHost'
import { type AgentResult, createActiveWorker } from '../lanes'
import { projectMemberLoopsStatePath } from '../loopFiles'
import { spendLine } from '../spend/spendLine'
import { spawnPaid } from '../tick/run/paidRun'
import { createAlwaysOn } from './alwaysOn'

/** In Berlin. There the books' day ends at one. */
const TEN_IN_THE_EVENING = Date.parse('2031-01-02T21:00:00Z')
const SIX_IN_THE_MORNING = TEN_IN_THE_EVENING + 8 * HOUR_MS
const COST_USD = 1.3

/**
 * The person went to bed and left everything on. Only the clock, the engines' answers and the time that they take are
 * pretended: with no time at all, as many runs fit into the night as the rules allow.
 */
test('a night with every switch forgotten buys a known number of runs, and the morning tells of them', async () => {
  const loops = loopsAtWork()
  const { root, desks } = loops
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: TEN_IN_THE_EVENING })
  onTestFinished(() => void vi.useRealTimers())
  const paid = { withLimit: 0, onSubscription: 0, passes: 0, thoughts: 0, rounds: 0 }

  // Keep working: scout changes something each time and has a limit, bob changes nothing and has none.
  await writeJsonAtomic(projectMemberLoopsStatePath(root), {
    members: { scout: { on: true, dailyCapUsd: 5 }, bob: { on: true } },
  })
  await desks.threads.writeThread(
    room(Array.from({ length: 70 }, (_, place) => said(`m${place}`, { text: 'x'.repeat(10_000) }))),
  )
  let runs = 0
  function work(slug: string): Worker {
    const child = Object.assign(new EventEmitter(), { stdout: new PassThrough(), stderr: new PassThrough() })
    const tick = { root, member: slug, worker: createActiveWorker() }
    const start = { agent: 'claude', attemptId: `run-${++runs}`, maxWallSeconds: 21_600 } as const
    void spawnPaid(tick, start, async ({ budgetUsd = Number.POSITIVE_INFINITY }) => {
      paid[slug === 'scout' ? 'withLimit' : 'onSubscription']++
      const at = new Date().toISOString()
      const times = { startedAt: at, finishedAt: at }
      return { ...ANSWER, ...times, cost_usd: Math.min(COST_USD, budgetUsd) }
    }).then(() => {
      const useful = { useful_change: slug === 'scout', useful_fingerprint: `${slug}-${runs}` }
      const receipt = { schema: 'nuvro.member_operate.v1', ok: true, status: 'operated', ...useful }
      child.stdout.end(JSON.stringify(receipt))
      child.stderr.end()
      child.emit('close', 0, null)
    })
    return child as unknown as Worker
  }
  const postNextRun = vi.spyOn(desks.memberRunChat, 'postNextRun')
  const logTelemetry = vi.fn()
  const startWork: StartWork = async (run, _options, prepare) => {
    await prepare()
    const child = work(run.slug!)
    child.once('close', run.end)
    return { ok: true, child: Object.assign(run, { child }).child }
  }
  const alwaysOn = createAlwaysOn({
    ...loops,
    startTick: createStartTick({
      startWork,
      scripts: loops.scripts,
      events: loops,
      chat: desks.memberRunChat,
    }),
    events: loops,
    watchMemberTickIfNeeded() {},
    memberContinuousChoice: async () => ({ ok: true, engine: 'claude', agent: 'claude', model: 'opus' }),
    memberRunChat: desks.memberRunChat,
    postMemberNote: desks.postMemberNote,
    ensureAlwaysOnMemberMission: async () => {},
    findQv: async () => '',
    agents: {
      agentStatus: async () => ({ agentSupported: true, agentInstalled: true }),
      syncMemberAlwaysOnAgent: vi.fn(),
    },
    folderTrust: { isTrusted: async () => true, mayRun: async () => true },
    logTelemetry,
  })
  /** Counts the checks that are over: each ends in a hold, or in the line on the next run. */
  const rests = () =>
    postNextRun.mock.settledResults.filter(({ type }) => type === 'fulfilled').length +
    logTelemetry.mock.calls.filter(([, { outcome }]) => outcome === 'held').length
  async function untilAllRest(checks: number) {
    while (rests() < checks) await sleep(5)
    await sleep(20)
  }

  // The team's loop, endless.
  let nap: { until: number; wake: (value: unknown) => void } | undefined
  const host = {
    env: {},
    scriptWords: () => [],
    run: async () => {
      paid.passes++
      return { ok: true, status: 0, stdout: '{}', stderr: '', error: '', timedOut: false }
    },
  } as unknown as ScriptHost
  void runCadence(
    { ...LOOP, projectPath: root },
    {
      host,
      wait: ms =>
        new Promise(wake => {
          nap = { until: Date.now() + ms, wake }
        }),
    },
  )

  // A feed that was looked at once, and a television beside the microphone.
  const heartbeat = createHeartbeat(async () => paid.rounds++)
  heartbeat.start(new EventEmitter())
  heartbeat.countMembers(localSource(root), () => 2)
  const deepRests = createRests(MINUTE_MS, Date.now)

  await alwaysOn.rearmProjectMemberAlwaysOnLoops(root)
  for (let minute = 0; Date.now() < SIX_IN_THE_MORNING; minute++) {
    if (minute % 15 === 0) await untilAllRest(2 * (minute / 15 + 1))
    if (nap && nap.until <= Date.now()) {
      nap.wake(0)
      nap = undefined
    }
    while (!nap) await sleep(5)
    if (deepRests.areOver()) {
      paid.thoughts++
      deepRests.after({ isNews: false })
    }
    await vi.advanceTimersByTimeAsync(MINUTE_MS)
  }

  expect(paid).toEqual({ withLimit: 8, onSubscription: 32, passes: 32, thoughts: 12, rounds: 3 })
  expect(desks.writeBrief).toHaveBeenCalledOnce()
  const told = async (slug: string) => {
    const { spend } = await alwaysOn.projectMemberAlwaysOnStatus(root, slug)
    const formatTime = (time: Date) =>
      time.toLocaleTimeString('de', { timeZone: 'Europe/Berlin', timeStyle: 'short' })
    return spendLine(spend!, { subscription: 'Claude', formatTime })
  }
  expect(await told('scout')).toBe('Today: 4 runs, about $5 of $5. More at 01:00.')
  expect(await told('bob')).toBe('Today: 20 runs, about $26 of your Claude subscription.')
  expect(
    (await desks.read(DESK)).messages.filter(({ text }) => text?.startsWith('I am holding')),
  ).toHaveLength(2)
})

const ANSWER: Omit<AgentResult, 'startedAt' | 'finishedAt'> = {
  engine: 'claude',
  command: 'claude',
  cwd: '/',
  model: 'opus',
  ok: true,
  status: 0,
  signal: null,
  timed_out: false,
  proof_only_env: true,
  output: 'Done',
}

const LOOP = {
  ...{
    execute: true,
    autonomyConfirmed: true,
    limit: 2,
    ticks: Number.POSITIVE_INFINITY,
    intervalMinutes: 15,
  },
  ...{
    letsRest: true,
    stopOnFail: false,
    ignorePause: false,
    maintainsCompanyShape: false,
    companyShapeStatusFixture: null,
  },
}
