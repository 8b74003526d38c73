import { on } from 'node:events'
import { existsSync, mkdirSync, rmSync, statSync, watch, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { fakeAmbient } from '../../../../test/fakes/ambient/fakeAmbient'
import { writeTree } from '../../../../test/support/cloudFolders/trees'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { shellQuote } from '../../base/text/shellQuote'
import { createAmbientLearning } from '../learning/learningStore'
import { nightDateKey } from '../service/day/dayFolder'
import { createAmbientDaily } from './dailyRun'
import { applicationNoiseScore, parseScore } from './noiseScore'
import { splitFor } from './replay'
import type { AmbientDailyNeeds, JudgeAnswer, TuningJudge } from './run'

// Every call of the judge writes the budget. Waiting for the disk would make these tests slow.
vi.mock('../../base/files/writeFileAtomic', async original => ({
  ...(await original<object>()),
  writeFileAtomic: (await import('node:fs/promises')).writeFile,
}))

const answer = (to_me: number, model = 'one'): JudgeAnswer => ({ to_me, model, kind: { choice: 'task' } })

/** Of "yes" and of "no", 20 labels in the check half and 5 in the tune half. */
const LABELS = ['yes', 'no'].flatMap(word => {
  const rows = Array.from({ length: 99 }, (_, n) => `${word} ${n}`).map(line => ({
    id: line,
    line,
    previous_lines: [] as string[],
    to_me: word === 'yes',
  }))
  const half = (split: string, count: number) => rows.filter(row => splitFor(row) === split).slice(0, count)
  return [...half('check', 20), ...half('tune', 5)]
})

/** Answers "yes" lines below a bar of 0.7, and above one of 0.65. */
const timid: TuningJudge['judge'] = async ({ line }) => answer(line.startsWith('yes') ? 0.68 : 0.1)

function dailyAtWork(
  changes: Partial<AmbientDailyNeeds> = {},
  { labels = LABELS, backend = 'openrouter' } = {},
) {
  const root = changes.root ?? temporaryFolder()
  const learning = createAmbientLearning(root)
  const clock = { time: new Date(2026, 8, 25, 4).getTime() }
  const judge = vi.fn(timid)
  const slept: number[] = []
  const write = (file: string, ...rows: object[]) =>
    writeTree(root, { [file]: rows.map(row => JSON.stringify(row)).join('\n') })
  write('labels.jsonl', ...labels)
  const daily = createAmbientDaily({
    ...{ root, learning, judge: { backend, judge }, wordings: { current: 'Is it for me?' } },
    isActive: () => false,
    now: () => clock.time,
    async sleep(ms) {
      slept.push(ms)
      clock.time += ms
    },
    ...changes,
  })
  return {
    ...{ root, learning, clock, judge, slept, write, daily },
    nextDay: () => (clock.time += 86_400_000),
    leaveCalls: (left: number) =>
      write('daily-budget.json', { date: nightDateKey(clock.time), calls: 3000 - left }),
  }
}

test('without enough labels it says so once, and grades the listener when there are logs', async () => {
  const [root, room] = [temporaryFolder(), fakeAmbient()]
  const listenerScript = () => room.env.TARQUEN_NIGHT_LISTENER
  const noiseScore = applicationNoiseScore({ listenerScript, roots: [root], env: room.env })
  const { daily, clock } = dailyAtWork({ root, noiseScore }, { labels: LABELS.slice(0, 19) })
  clock.time -= 1
  expect(await daily.maybeRun()).toEqual({ status: 'deferred' })
  clock.time += 1
  expect(await daily.maybeRun()).toMatchObject({ reason: 'Need 20 positive and 20 negative labels' })
  expect(await daily.maybeRun()).toEqual({ status: 'not enough evidence' })
  expect(room.calls('uv')).toEqual([])

  room.script({ lacks: 'python' })
  writeTree(root, { '2026-09-24/listen.log': 'um\nthank you\nmaple\nplay the next song\nwhat time is it\n' })
  expect(await daily.maybeRun()).toMatchObject({
    scoreKind: 'noise',
    reason:
      'Noise 25% of kept lines, real speech kept 100%; judge tuning still needs 20 positive and 20 negative labels',
  })
  expect(await daily.maybeRun()).toEqual({ status: 'already-ran' })
  expect(room.calls('uv')[0]!.args.slice(0, 5)).toEqual([
    ...['run', '--python', '3.12', join(dirname(listenerScript()), 'noise_replay.py'), '--wake-words'],
  ])
})

test('a scorer that cannot run is tried once a day', async () => {
  const findUv = vi.fn(async () => null)
  const roots = [temporaryFolder()]
  mkdirSync(join(roots[0]!, '2026-09-24'))
  const noiseScore = applicationNoiseScore({ listenerScript: () => '', roots, env: {}, findUv })
  const { daily } = dailyAtWork({ noiseScore }, { labels: [] })
  expect(await daily.maybeRun()).toMatchObject({ noiseError: 'uv is not installed' })
  await daily.maybeRun()
  expect(findUv).toHaveBeenCalledOnce()
})

test('whoever starts listening does not wait for a score', async () => {
  const [root, room] = [temporaryFolder(), fakeAmbient()]
  const [uv, started] = ['uv', 'started'].map(name => join(root, name)) as [string, string]
  mkdirSync(join(root, '2026-09-24'))
  writeFileSync(uv, `#!/bin/sh\ntouch ${shellQuote(started)}\nexec sleep 60`, { mode: 0o755 })
  const noiseScore = applicationNoiseScore({
    listenerScript: () => room.env.TARQUEN_NIGHT_LISTENER,
    roots: [root],
    env: process.env,
    findUv: async () => uv,
  })
  const { daily } = dailyAtWork({ root, noiseScore }, { labels: [] })
  const run = daily.maybeRun()
  await vi.waitUntil(() => existsSync(started), 20_000)
  await daily.pause()
  expect(await run).toEqual({ status: 'deferred' })
})

test('a score is the last line, with whole counts and shares that may be unknown', () => {
  const score = parseScore('working\n{"kept":12.7,"noiseShare":0.12345,"realSpeechKept":null}\n')
  expect(score).toMatchObject({ kept: 12, heard: 0, noiseShare: 0.123, realSpeechKept: null })
})

test('the line stands on the first card of a day, also when that cannot be written down', async () => {
  const { root, daily } = dailyAtWork({}, { labels: [] })
  await daily.maybeRun()
  expect(daily.cardLine('2026-09-25', 'first')).toContain('20 more Used')
  expect(daily.cardLine('2026-09-25', 'second')).toBe('')
  await vi.waitFor(async () => {
    const restarted = dailyAtWork({ root }).daily
    expect(existsSync(join(root, 'progress-card.json'))).toBe(true)
    await restarted.pause()
    expect(restarted.cardLine('2026-09-25', 'third')).toBe('')
  })
  rmSync(join(root, 'progress-card.json'))
  mkdirSync(join(root, 'progress-card.json'))
  expect(daily.cardLine('2026-09-26', 'fourth')).toContain('20 more Used')
})

test('a better bar is kept once it repeats; later days pay only for canaries, until the judge changes', async () => {
  const { daily, learning, judge, nextDay } = dailyAtWork()
  const [row, joined] = await Promise.all([daily.maybeRun(), daily.maybeRun()])
  expect(joined).toBe(row)
  expect(row).toMatchObject({
    reason: 'Score improved on tune and check (0→5, 0→20)',
    ...{ kept: { bar: 0.65 }, caught: 25, judgeCalls: 100, costEstimateUsd: 0.0017, confirm: { calls: 50 } },
  })
  expect(await learning.bar()).toBe(0.65)
  expect(await daily.maybeRun()).toEqual({ status: 'already-ran' })

  nextDay()
  const reason = 'No candidate cleared tune and check margin'
  expect(await daily.maybeRun()).toMatchObject({ reason, judgeCalls: 8, cachedRows: 50 })
  nextDay()
  judge.mockResolvedValueOnce(answer(0.4, 'two'))
  const cacheResetReason = 'Judge model changed (1 canary scores shifted)'
  expect(await daily.maybeRun()).toMatchObject({ cacheResetReason, judgeCalls: 50, cachedRows: 8 })
})

test.each<[string, number, TuningJudge['judge']]>([
  ['Win did not repeat on fresh answers', 3000, async () => answer(0.1)],
  ['Confirmation unavailable: judge', 3000, () => Promise.reject(new Error('down'))],
  ['Confirmation deferred: budget', 99, timid],
])('nothing is kept: %s', async (reason, callsLeft, afterwards) => {
  const { daily, learning, judge, leaveCalls } = dailyAtWork()
  leaveCalls(callsLeft)
  judge.mockImplementation(input => (judge.mock.calls.length > 50 ? afterwards : timid)(input))
  expect(await daily.maybeRun()).toMatchObject({ status: 'scored', reason, kept: null, caught: 0 })
  expect(await learning.bar()).toBe(0.7)
})

test('another wording can win, and only two others are tried', async () => {
  const { daily, judge } = dailyAtWork({ wordings: { current: '', a: '', b: '', c: '' } })
  judge.mockImplementation(async ({ line, wordingId }) =>
    answer(wordingId === 'b' && line.startsWith('yes') ? 0.9 : 0),
  )
  expect(await daily.maybeRun()).toMatchObject({ kept: { bar: 0.7, wordingId: 'b' }, judgeCalls: 250 })
})

test('a held line is asked again with its follower, and leaves with it', async () => {
  const pair = (first: string, second: string) => [
    { id: first, line: first, previous_lines: ['before'], to_me: true },
    { id: second, line: second, previous_lines: [first], to_me: true },
  ]
  const { daily, judge } = dailyAtWork(
    {},
    { labels: [...LABELS, ...pair('so', 'play it'), ...pair('hm', 'broken')] },
  )
  judge.mockImplementation(async ({ line }) => {
    if (line === 'broken') throw new Error('no')
    return answer({ so: 0.72, hm: 0.6 }[line] ?? 0)
  })
  const sample = { positives: 27, omitted: 2 }
  expect(await daily.maybeRun()).toMatchObject({ skippedRows: 1, sampled: true, sample, judgeCalls: 57 })
  expect(judge).toHaveBeenLastCalledWith({
    line: 'so play it',
    previous_lines: ['before'],
    wordingId: 'current',
  })
})

test('the budget holds: a sample while some is left, then nothing, and three failures end the day', async () => {
  const { daily, judge, leaveCalls, nextDay, write } = dailyAtWork()
  leaveCalls(0)
  expect(await daily.maybeRun()).toMatchObject({
    status: 'budget cap',
    reason: '50 uncached calls would exceed 3000',
  })
  leaveCalls(11)
  const reason = 'Too few scored rows to keep a change'
  expect(await daily.maybeRun()).toMatchObject({
    reason,
    sample: { positives: 5, negatives: 6, omitted: 39 },
  })
  nextDay()
  leaveCalls(0)
  expect(await daily.maybeRun()).toMatchObject({ status: 'budget cap', reason: '3000 calls used' })
  write('daily-budget.json', { date: 'yesterday', calls: 3000 })
  judge.mockRejectedValue(new Error('down'))
  for (const _ of [2, 3])
    expect(await daily.maybeRun()).toMatchObject({
      status: 'judge unavailable',
      reason: 'down',
      judgeCalls: 9,
    })
  expect(await daily.maybeRun()).toEqual({ status: 'retry cap' })
})

test('our own backend is paced, and its rate limit is waited out six times', async () => {
  const { daily, judge, slept } = dailyAtWork({}, { backend: 'nuvro' })
  const limit = (retryAfterMs: number) => Object.assign(new Error('slow down'), { status: 429, retryAfterMs })
  judge.mockImplementationOnce(timid).mockRejectedValueOnce(limit(1_800_000)).mockRejectedValue(limit(5000))
  expect(await daily.maybeRun()).toMatchObject({
    status: 'judge unavailable',
    reason: 'slow down',
    judgeCalls: 7,
  })
  expect(slept).toEqual([1200, ...Array(15).fill(60_000)])
})

test('a session that starts ends even a long wait, and nothing is written', async () => {
  const { root, daily, judge } = dailyAtWork({ sleep: undefined })
  judge.mockRejectedValueOnce(new Error('HTTP 429'))
  const running = daily.maybeRun()
  await vi.waitUntil(() => judge.mock.calls.length > 0, 20_000)
  await daily.pause()
  expect(['progress.jsonl', 'daily-run.lock'].filter(file => existsSync(join(root, file)))).toEqual([])
  expect([await running, await daily.maybeRun()]).toEqual([{ status: 'deferred' }, { status: 'deferred' }])
  daily.resume()
  expect(await daily.maybeRun()).toMatchObject({ status: 'scored' })
})

test('the lock of a live process holds, that of a dead one does not', async () => {
  const { daily, write } = dailyAtWork({ judge: undefined })
  write('daily-run.lock', { pid: process.ppid })
  expect(await daily.maybeRun()).toEqual({ status: 'deferred' })
  write('daily-run.lock', { pid: 2 ** 30 })
  expect(await daily.maybeRun()).toMatchObject({ status: 'judge unavailable' })
})

test('a long run keeps its lock young, and gives way once another has taken it', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const { root, daily, judge, write } = dailyAtWork()
  const lock = join(root, 'daily-run.lock')
  /** The renewal is over when the lock's guard has come and gone. */
  async function renewal() {
    const watcher = watch(root)
    vi.advanceTimersByTime(60_000)
    for await (const [, name] of on(watcher, 'change'))
      if (name === 'daily-run.lock.guard' && !existsSync(join(root, name))) return watcher.close()
  }
  let answerFirst = () => {}
  judge.mockImplementationOnce(input => new Promise(resolve => (answerFirst = () => resolve(timid(input)))))
  const running = daily.maybeRun()
  await vi.waitUntil(() => judge.mock.calls.length > 0, 20_000)
  const takenAt = statSync(lock).mtimeMs
  await renewal()
  expect(statSync(lock).mtimeMs).toBeGreaterThan(takenAt)

  write('daily-run.lock', { pid: process.ppid })
  await renewal()
  answerFirst()
  expect(await running).toEqual({ status: 'deferred' })
  expect([existsSync(lock), existsSync(join(root, 'progress.jsonl'))]).toEqual([true, false])
})
