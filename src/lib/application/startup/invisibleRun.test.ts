import { expect, test } from 'vitest'
import { HIDDEN_CALLS } from './hiddenCalls'
import { installInvisibleRun } from './invisibleRun'
import { decideBootExit, decideInvisible, type Launch } from './testRun'

const launch = (
  env: NodeJS.ProcessEnv,
  argv: string[] = [],
  platform: NodeJS.Platform = 'linux',
): Launch => ({
  appPath: '/opt/nuvro/dist',
  env,
  argv: ['nuvro', ...argv],
  platform,
  tempDir: '/scratch',
})

test.each([
  ["a person's own launch", launch({}), ''],
  ['an agent says so', launch({ TARQUEN_AGENT_RUN: '1' }), 'explicit'],
  [
    'an agent denies it, a self-test shows it',
    launch({ TARQUEN_AGENT_RUN: '0', TARQUEN_VOICE_SMOKE: 'off' }),
    'smoke',
  ],
  ['from a worktree', { ...launch({}), appPath: '/home/ada/site/.claude/worktrees/fix/dist' }, 'worktree'],
  ['in the background', launch({ TARQUEN_BACKGROUND_WINDOW: '1' }), 'background-window'],
  ['the folder of a self-test', launch({ OTHER_SMOKE_USER_DATA: '/home/ada/test' }), 'smoke-user-data'],
  ['a temporary folder', launch({}, ['--user-data-dir', '/scratch/a']), 'temp-user-data'],
  ['a folder in the home', launch({}, ['--user-data-dir=/home/ada/scratch/tmp']), ''],
])('which launch has to stay out of sight: %s', (_, copy, reason) => {
  const testRun = reason !== ''
  expect(decideInvisible(copy)).toEqual({ testRun, reason, visibleOptIn: false, hidden: testRun })
  const visible = { ...copy, env: { ...copy.env, TARQUEN_TEST_VISIBLE: '1' } }
  expect(decideInvisible(visible)).toEqual({ testRun, reason, visibleOptIn: true, hidden: false })
})

test.each([
  ['on macOS', launch({ TARQUEN_AGENT_RUN: '1', TARQUEN_TEST_VISIBLE: '1' }, [], 'darwin'), true],
  ['with leave', launch({ TARQUEN_AGENT_RUN: '1', TARQUEN_ALLOW_APP_LAUNCH: '1' }, [], 'darwin'), false],
  [
    'with something like leave',
    launch({ TARQUEN_AGENT_RUN: '1', TARQUEN_ALLOW_APP_LAUNCH: 'true' }, [], 'darwin'),
    true,
  ],
  ['elsewhere', launch({ TARQUEN_AGENT_RUN: '1' }), false],
  ["a person's launch", launch({}, [], 'darwin'), false],
])('a test copy ends before it can show anything: %s', (_, copy, exit) => {
  expect(decideBootExit(copy).exit).toBe(exit)
})

/** A shell that offers some of what can be hidden, and notes what gets through. */
function shell() {
  const seen: string[] = []
  class BrowserWindow {
    show() {
      seen.push('window')
    }
  }
  class Shortcuts {
    register() {
      return seen.push('shortcut') > 0
    }
  }
  const objects = {
    app: {
      commandLine: { appendSwitch: (name: string) => seen.push(name) },
      whenReady: async () => {},
    },
    BrowserWindow,
    dialog: { showMessageBox: async (..._call: unknown[]): Promise<unknown> => seen.push('question') },
    globalShortcut: Object.freeze(new Shortcuts()),
  }
  return { seen, objects }
}

test('a hidden copy shows nothing, asks nothing, sounds nothing and keeps its data apart', async () => {
  const { seen, objects } = shell()
  const copy = launch({ TARQUEN_AGENT_RUN: '1' })
  const run = installInvisibleRun({ ...copy, shell: objects, makeFolder: () => '/scratch/own' })

  new objects.BrowserWindow().show()
  expect(await objects.globalShortcut.register()).toBe(false)
  const question = { buttons: ['Once', 'Always', 'No'] }
  expect(await objects.dialog.showMessageBox({}, question)).toMatchObject({ response: 2 })
  expect(await objects.dialog.showMessageBox({ ...question, cancelId: 1 })).toMatchObject({ response: 1 })
  expect(seen).toEqual(['mute-audio'])

  expect(copy.env).toMatchObject({ TARQUEN_BACKGROUND_WINDOW: '1', TARQUEN_USER_DATA_DIR: '/scratch/own' })
  expect(run.isHidden()).toBe(true)
  expect(run.invisibleWindowOptions({ show: true, webPreferences: { sandbox: true } })).toMatchObject({
    show: false,
    skipTaskbar: true,
    webPreferences: { sandbox: true, backgroundThrottling: false },
  })
  const silenced = ['BrowserWindow.show', 'globalShortcut.register', 'dialog.showMessageBox']
  expect(run.patched).toEqual(['own-user-data', ...silenced, 'muted'])
  expect(HIDDEN_CALLS).toEqual(expect.arrayContaining(silenced))
})

test('a copy whose own folder cannot be made is hidden all the same', () => {
  const { seen, objects } = shell()
  const copy = launch({ TARQUEN_AGENT_RUN: '1' })
  const makeFolder = () => {
    throw new Error('ENOSPC')
  }
  const run = installInvisibleRun({ ...copy, shell: objects, makeFolder })
  new objects.BrowserWindow().show()
  expect(seen).toEqual(['mute-audio'])
  expect(run.patched).not.toContain('own-user-data')
  expect(copy.env).not.toHaveProperty('TARQUEN_USER_DATA_DIR')
})

test("a person's launch is left as it is", () => {
  const { seen, objects } = shell()
  const copy = launch({})
  const run = installInvisibleRun({ ...copy, shell: objects })
  new objects.BrowserWindow().show()
  expect([seen, copy.env, run.patched]).toEqual([['window'], {}, []])
  const options = { show: true }
  expect(run.invisibleWindowOptions(options)).toBe(options)
})
