import { expect, test, vi } from 'vitest'
import { launchDeclaration, opensAppWhenRun } from './launchDeclaration'
import {
  AppLaunchRefused,
  appLaunchAllowed,
  launchEnv,
  runtimeBinary,
  skippedAppLaunch,
  skipUnlessAppLaunchAllowed,
} from './launchGuard'
import { appLaunchSignals } from './launchSignals'

test.each([
  [{ TARQUEN_ALLOW_APP_LAUNCH: ' 1 ' }, 'darwin', true],
  [{ TARQUEN_ALLOW_APP_LAUNCH: 'true' }, 'darwin', false],
  [{ CI: '1' }, 'darwin', false],
  [{ CI: '1' }, 'linux', true],
  [{ CI: 'False' }, 'linux', false],
] as const)('%j on %s allows a launch: %s', (env, platform, isAllowed) => {
  expect(appLaunchAllowed({ env, platform })).toBe(isAllowed)
  expect(appLaunchAllowed({ env: launchEnv(env, {}, platform), platform: 'darwin' })).toBe(isAllowed)
})

test('a check that may not open the application skips itself in a way that its runner knows', () => {
  const place = { env: {}, platform: 'darwin', exit: vi.fn(), log: vi.fn() } as const
  expect(skipUnlessAppLaunchAllowed('', place)).toBe(false)
  expect(skippedAppLaunch(place.exit.mock.lastCall?.[0], place.log.mock.lastCall?.[0])).toBe(true)
  expect(skippedAppLaunch(75, 'try later')).toBe(false)
  expect(() => runtimeBinary(place)).toThrow(AppLaunchRefused)
})

test.each([
  [' * launches: app (manual)', 'app (manual)', true],
  ['// launches: app (with --live)', 'app (with --live)', false],
  ['// launches: app (linux)', 'app', true],
  ['# launches: nothing (only reads)', 'nothing', false],
  ['# launches: nothing', '', false],
  [`${'\n'.repeat(20)}// launches: app`, '', false],
])('%j declares %j', (script, declaration, opens) => {
  expect([launchDeclaration(script), opensAppWhenRun(script)]).toEqual([declaration, opens])
})

test.each([
  ["spawn(process.execPath, ['dist/main.js'])", 'main script'],
  ["join(root, '.bin', 'electron')", 'shim path'],
  ["const bin = require(path.join(root, 'node_modules/electron'))", 'by path'],
  ["const bin = require('electron')", 'runtime package'],
  ["const { app } = require('electron'), shell = require('electron').shell", null],
  ["execSync('npx --yes electron .')", 'npx'],
  ["execSync('npx electron-builder')", null],
  ["const app = 'Contents/MacOS/Nuvro'", null],
  ["execFile('Contents/MacOS/Nuvro')", "built app's executable"],
  ['launch({ headless: false })', 'visible browser'],
  ["spawn('open', ['-a', 'Nuvro'])", 'open -a'],
  ['// open -a Nuvro', null],
  ["run('npm', ['run', 'dev'])", 'dev app'],
  ["run('scripts/tour.mjs')", 'runs tour.mjs, which opens the app'],
  ['run("npm", ["run", "tour"])', 'runs npm run tour, which opens the app'],
])('%s', (line, reason) => {
  const signals = appLaunchSignals(`\n${line}`, {
    launchers: ['scripts/tour.mjs'],
    scriptRunnerLaunchers: ['tour'],
  })
  expect(signals).toEqual(reason ? [expect.stringMatching(`^line 2: .*${reason}`)] : [])
})
