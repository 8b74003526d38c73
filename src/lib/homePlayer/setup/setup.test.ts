import { existsSync, mkdirSync, readdirSync, readlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { PATIENT, playerAtWork, readyPlayer } from '../../../../test/support/homePlayerAtWork'
import { isPidAlive } from '../../base/process/processIdentity'
import { homePathOffline } from '../helper/launchPlans'

const SLOW = { timeout: 60_000 }

test('two taps set him up once, and the proof spares the next start the load check', SLOW, async () => {
  const { player, newPlayer, setUp, statuses, calls, runtimeDir, scriptPath } = await playerAtWork()
  expect(await player.status()).toMatchObject({ state: 'unsigned', total: 2_678_972_236 })
  mkdirSync(join(runtimeDir, 'build-cut-off'), { recursive: true })

  const [, status] = await Promise.all([player.sign(), setUp()])
  expect(status).toMatchObject({ state: 'ready', modelLabel: 'Qwen3 4B Instruct 2507 4bit' })
  const stages = new Set(
    statuses.map(({ state, stage = state, step }) => (step ? `${stage} ${step}` : stage)),
  )
  expect([...stages].join()).toBe('runtime,runtime 1,runtime 2,runtime 3,model,verifying,checking,ready')
  expect(
    calls()
      .map(({ step, offline }) => (offline ? `${step} offline` : step))
      .join(),
  ).toBe('--version,python,venv,pip,download,probe offline')
  expect(readlinkSync(join(runtimeDir, 'venv'))).toMatch(/^venvs\/v-/)
  expect(readdirSync(runtimeDir).sort()).toEqual(['model-proof.json', 'python', 'venv', 'venvs'])
  expect(homePathOffline(player.launchPlans())).toBe(true)

  const restarted = newPlayer()
  await Promise.all([restarted.status(), restarted.status()])
  utimesSync(scriptPath, 1, 1)
  expect(await restarted.status()).toMatchObject({ state: 'ready' })
  expect(calls('probe').map(({ args }) => args.includes('--load'))).toEqual([true, false, true])
})

test.each([
  ['uv-too-old', { uvVersion: 'uv 0.7.22' }, {}, 'uv uv 0.7.22 is too old'],
  ['uv-missing', {}, { uvBin: '/nowhere/uv' }, 'uv is not installed on this Mac'],
  ['uv-download', {}, { ensureUv: () => Promise.reject(new Error('offline')) }, 'offline'],
  ['timeout', { python: 'hangs' }, { limits: { pythonMs: 50 } }, 'python took too long and was stopped'],
  ['failed', { venv: 'dies' }, {}, 'venv broke'],
  ['stalled', { download: 'hangs' }, { limits: { downloadStallMs: 50 } }, 'the download stopped moving'],
  ['load-check', { probe: 'says nothing' }, {}, 'probe gave no answer'],
] as const)(
  'a setup that ends with %s stays on the card',
  SLOW,
  async (reason, behaviour, options, error) => {
    const { player, behave, setUp, calls } = await playerAtWork(options)
    behave(behaviour)
    expect(await setUp()).toMatchObject({ state: 'unsigned', failed: true, reason })
    expect(player.lastFailure()).toContain(error)
    expect(await player.status()).toMatchObject({ reason })
    expect(calls('probe').length).toBeLessThan(2)
  },
)

test('a cancel ends even a step that ignores it, and a tap meanwhile begins anew', SLOW, async () => {
  const { player, behave, calls, runtimeDir, statuses, setUp } = await playerAtWork({
    limits: { killGraceMs: 100 },
  })
  const [, early] = await Promise.all([player.sign(), player.cancel()])
  expect([early.cancelled, calls()]).toEqual([true, []])

  behave({ pip: 'ignores TERM' })
  await player.sign()
  await expect.poll(() => calls('pip'), PATIENT).toHaveLength(1)
  behave({})
  const [, again] = await Promise.all([player.cancel(), setUp()])
  expect(statuses).toEqual(expect.arrayContaining([expect.objectContaining({ cancelling: true })]))
  expect(isPidAlive(calls('pip')[0]!.pid)).toBe(false)
  expect([again.state, readdirSync(join(runtimeDir, 'venvs')).length]).toEqual(['ready', 1])
})

test('a live lock makes it busy, unless it is from before the last boot', SLOW, async () => {
  const { player, runtimeDir } = await playerAtWork()
  const candidate = join(runtimeDir, 'setup-owner-other.json')
  mkdirSync(runtimeDir)
  writeFileSync(candidate, JSON.stringify({ pid: process.pid }))
  expect(await player.sign()).toMatchObject({ state: 'unsigned', reason: 'busy' })
  utimesSync(candidate, 1, 1)
  expect(await player.sign()).toMatchObject({ state: 'downloading' })
  expect(existsSync(candidate)).toBe(true)
})

test(
  'new pins replace the runtime only once it works, and the old one lasts as long as its answer',
  SLOW,
  async () => {
    const { player, behave, setUp, lockPath, runtimeDir, requests } = await readyPlayer()
    const link = () => readlinkSync(join(runtimeDir, 'venv'))
    const old = link()
    writeFileSync(lockPath, 'model-runtime==2.0\n')
    behave({ probe: 'dies' })
    expect(await setUp()).toMatchObject({ state: 'ready', refresh: true, reason: 'load-check' })
    expect(link()).toBe(old)

    behave({ replies: [{ hangs: true }] })
    const answer = player.answer({ messages: [{ role: 'user', content: 'Hello' }] })
    await expect.poll(() => requests('answer'), PATIENT).toHaveLength(1)
    const { pid } = player.warmState()
    expect(await setUp()).not.toHaveProperty('refresh')
    expect([link() === old, existsSync(join(runtimeDir, old))]).toEqual([false, true])
    process.kill(pid!)
    await expect(answer.done).rejects.toThrow('helper exited')
    await expect.poll(() => existsSync(join(runtimeDir, old)), PATIENT).toBe(false)
  },
)
