import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync, utimesSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { painsAtWork, RED_TEST, rowsIn } from '../../../../test/support/painsAtWork'
import { DAY_MS } from '../../base/durations'

const worktreesOf = ({ team }: ReturnType<typeof painsAtWork>) =>
  team.project.run('worktree', 'list').split('\n')

test('the newest main is swept once a day, in a home of its own, and nothing stays behind', async () => {
  const pains = painsAtWork({ 'scripts/test-voice.js': RED_TEST })
  const { team, sweep, files, clock } = pains
  team.project.write({ 'node_modules/kettle/index.js': '' })
  team.pushToMain({
    'scripts/test-place.js': `import 'kettle'
      const { HOME, CI, ELECTRON_RUN_AS_NODE } = process.env
      console.log(JSON.stringify({ HOME, CI, ELECTRON_RUN_AS_NODE }))
      process.exit(1)`,
  })
  const outcome = await sweep.maybeSweep()
  expect(outcome).toEqual({ total: 2, ok: 0, notOk: 2, head: team.project.run('rev-parse', 'origin/main') })
  const [place, voice] = rowsIn(files.sweeps)[0]!.notOk as { tail: string }[]
  expect(voice).toEqual({ file: 'scripts/test-voice.js', status: 'fail', tail: 'the kettle is cold' })
  const env = JSON.parse(place!.tail)
  expect(env).toEqual({ HOME: expect.stringMatching(/tarquen-gates-\w{6}\/home$/), CI: '1' })

  expect([env.HOME, files.sweepLock].filter(existsSync)).toEqual([])
  expect(worktreesOf(pains)).toHaveLength(1)
  expect(existsSync(join(team.root, 'node_modules/kettle/index.js'))).toBe(true)
  expect(await sweep.maybeSweep()).toBeNull()
  clock.ahead = DAY_MS
  expect(await sweep.maybeSweep()).toEqual(outcome)
})

test('a check runs only the gates that it names, and one that is gone is not green', async () => {
  const { sweep } = painsAtWork({ 'scripts/test-a+b.js': '', 'scripts/test-other.js': '' })
  expect(await sweep.checkGates(['src/test-a.js', 'scripts/test-a/b.js'])).toBeNull()
  const row = await sweep.checkGates(['scripts/test-a+b.js', 'scripts/test-gone.js', 'scripts/test-a+b.js'])
  expect(row).toMatchObject({
    ts: await sweep.lastCheckMs('scripts/test-gone.js'),
    results: [{ status: 'ok' }, { status: 'missing' }],
  })
  expect(await sweep.lastCheckMs('scripts/test-other.js')).toBe(0)
})

test('a sweep that cannot be had says why and leaves no mark', async () => {
  const pains = painsAtWork({ 'scripts/gate-sweep.js': 'process.kill(process.pid, "SIGKILL")' })
  const { team, sweep, files } = pains
  const skips = async (skipped: string) => expect(await sweep.maybeSweep()).toEqual({ skipped })
  const lockedSince = (minutes: number) => {
    team.checkoutAt('/').write({ [files.sweepLock]: '' })
    utimesSync(files.sweepLock, 0, new Date(Date.now() - minutes * 60_000))
  }
  lockedSince(129)
  await skips('another app instance is sweeping')
  lockedSince(131)
  await skips('the sweep printed no receipt (exit null)')
  team.project.run('remote', 'remove', 'origin')
  await skips('could not check out origin/main')
  expect(worktreesOf(pains)).toHaveLength(1)
  rmSync(join(team.root, 'nuvro/team/validator'), { recursive: true })
  await skips('no team checkout found')
  expect([files.sweeps, files.sweepLock].filter(existsSync)).toEqual([])
})

test('the copy that a quit left behind goes with the next sweep', async () => {
  const pains = painsAtWork()
  const folder = mkdtempSync(join(tmpdir(), 'tarquen-gates-'))
  pains.team.project.run('worktree', 'add', '--detach', join(folder, 'main'))
  pains.team
    .checkoutAt('/')
    .write({ [pains.files.sweepLock]: JSON.stringify({ pid: spawnSync('true').pid, folder }) })
  expect(await pains.sweep.maybeSweep()).toMatchObject({ total: 0 })
  expect(existsSync(folder)).toBe(false)
  expect(worktreesOf(pains)).toHaveLength(1)
})
