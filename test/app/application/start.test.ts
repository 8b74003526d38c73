import { existsSync, mkdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import manifest from '../../../package.json'
import { launchForTest, startApplication } from '../../support/application'
import { temporaryFolder } from '../../support/temporaryFolder'

test('the window is named after the folder, the data are the person’s alone, and the log tells of the start', async () => {
  const folder = join(temporaryFolder(), 'vineyard')
  mkdirSync(folder)
  const trace = join(temporaryFolder(), 'trace')
  const app = await startApplication({ cwd: folder, env: { TARQUEN_LAUNCH_TRACE_PATH: trace } })

  await app.page.getByRole('button', { name: 'Add a folder' }).waitFor()
  expect(app.windows()).toEqual(['vineyard - Nuvro'])
  await expect.poll(() => bootLines(app)).toEqual(['boot_start', 'boot_complete'])
  expect(app.telemetry('boot_complete')[0]).toMatchObject({ version: manifest.version, firstRun: true })

  expect(statSync(join(app.home, '.tarquen')).mode & 0o777).toBe(0o700)
  const steps = readFileSync(trace, 'utf8')
    .trim()
    .split('\n')
    .map(line => JSON.parse(line).event)
  const expected = ['core-loaded', 'require-before', 'require-after', 'main-loaded', 'app-when-ready']
  expect(steps).toEqual(expect.arrayContaining([...expected, 'app-when-ready-done']))
})

test('--version tells the version and starts nothing', async () => {
  const { exited, printed } = launchForTest({ args: ['--version'] })
  expect(await exited).toBe(0)
  expect(printed.out).toBe(`${manifest.version}\n`)
})

test('a second copy leaves a first one alone that still starts, and waits for one that ends', async () => {
  const home = temporaryFolder()
  const starting = startApplication({ home })
  await expect.poll(() => existsSync(markerIn(home)), { interval: 5 }).toBe(true)
  const second = launchForTest({ home, args: ['notes.md'] })
  expect(await second.exited).toBe(0)
  const first = await starting
  expect(second.printed.err).toMatch(/^Nuvro is already open on this app-data folder\./)
  await expect.poll(() => first.telemetry('second_instance_refused')).toHaveLength(1)
  await expect.poll(() => bootLines(first)).toEqual(['boot_start', 'boot_complete'])

  // A page that hangs is given some time for its last words.
  await first.page.evaluate('void setTimeout(() => { for (;;); })')
  first.process.kill('SIGTERM')
  launchForTest({ home })
  expect(await first.exited).toBe(0)
  await expect.poll(first.windows, { timeout: 60_000 }).toHaveLength(1)
})

test('a start that died before its window is told by the next one', async () => {
  const home = temporaryFolder()
  const dying = launchForTest({ home })
  const log = join(home, '.tarquen/telemetry.jsonl')
  const written = () => statSync(log, { throwIfNoEntry: false })?.size ?? 0
  await expect.poll(written, { interval: 5 }).toBeGreaterThan(0)
  dying.process.kill('SIGKILL')
  await dying.exited

  const app = await startApplication({ home })
  const lines = ['boot_start', 'boot_crash_detected', 'boot_start', 'boot_complete']
  await expect.poll(() => bootLines(app)).toEqual(lines)
})

test('the self-test of the keychain answers and opens nothing', async () => {
  const ask = (env: Record<string, string>) =>
    launchForTest({ env: { TARQUEN_KEYCHAIN_GUARD_SMOKE: '1', ...env } })
  const guarded = ask({})
  expect(await guarded.exited).toBe(0)
  expect(JSON.parse(guarded.printed.out)).toEqual({
    ok: true,
    smoke: 'keychain-guard-smoke',
    hasMockKeychainSwitch: true,
    allowRealKeychain: false,
  })
  expect(await ask({ TARQUEN_ALLOW_MAC_KEYCHAIN: '1' }).exited).toBe(1)
})

const markerIn = (home: string) => join(home, '.tarquen/boot-in-progress.json')

function bootLines(app: { telemetry(): { kind: string }[] }) {
  return app
    .telemetry()
    .map(({ kind }) => kind)
    .filter(kind => kind.startsWith('boot_'))
}

test('one app-data folder that is named twice serves both copies', async () => {
  const first = await startApplication({ args: ['--user-data-dir=shared'] })
  launchForTest({ home: first.home, args: ['--user-data-dir=shared'] })
  await expect.poll(first.windows, { timeout: 30_000 }).toHaveLength(2)
})
