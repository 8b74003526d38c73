import { readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { calculator, helperReply, notes } from '../../../test/fakes/mac/desktop.js'
import { temporaryFolder } from '../../../test/support/temporaryFolder'
import { createFileQueue } from '../base/files/fileQueue'
import type { Fields } from '../base/json/fields'
import { type ComputerUseNeeds, createComputerUse } from './controller'
import type { HelperRequest } from './helper/helperRunner'
import { createJsonSettingsStore } from './settings'

const onCalculator = { action: 'click', x: 100, y: 100 }
const typing = { action: 'type', text: 'hello' }

function atMac(stored: unknown = { enabled: true }) {
  const file = join(temporaryFolder(), 'computer-use.json')
  writeFileSync(file, JSON.stringify(stored))
  const sent: HelperRequest[] = []
  /** By op, what the helper answers differently. */
  const screen: Record<string, Fields | Promise<Fields>> = {}
  const host = {
    getPermissions: vi.fn<ComputerUseNeeds['getPermissions']>(async () => ({
      screenRecording: 'granted',
      accessibility: true,
    })),
    askAppPermission: vi.fn<ComputerUseNeeds['askAppPermission']>(async () => 'once'),
    onActiveChange: vi.fn(),
    onStop: vi.fn(),
  }
  const controller = createComputerUse({
    ...host,
    store: createJsonSettingsStore(file, createFileQueue().queueFileOperation),
    ownApp: () => ({ pids: [77], name: 'Nuvro' }),
    captureExcludeWindowIds: () => [12, 0],
    suspendStopKey: () => sent.push({ op: 'key released' }),
    resumeStopKey: () => sent.push({ op: 'key armed' }),
    async runHelper(request) {
      sent.push(request)
      return { ...helperReply(request), ...(await screen[request.op]) }
    },
  })
  return {
    ...host,
    controller,
    file,
    screen,
    sent,
    ops: () => sent.map(({ op }) => op),
    asked: () => host.askAppPermission.mock.calls.map(([{ name }]) => name),
    call: (args: Fields, requestId = 'turn') => controller.execute(args, { requestId }),
  }
}

test('nothing begins before the switch is on and both permissions are given', async () => {
  const { call, controller, getPermissions, onActiveChange } = atMac({ enabled: 'true' })
  expect(await call(typing)).toMatchObject({ ok: false, action: 'type', refused: 'computer_use_off' })
  expect(await controller.turnFields()).toEqual({ computer_use_setup: 'off' })
  expect(getPermissions).not.toHaveBeenCalled()

  await controller.setEnabled(true)
  expect(await controller.turnFields()).toEqual({ computer_use: true })
  getPermissions.mockResolvedValue({ screenRecording: 'granted', accessibility: false })
  expect(await call(typing)).toMatchObject({ refused: 'permission_missing' })
  expect(await controller.turnFields()).toEqual({ computer_use_setup: 'needs_permission' })
  expect(onActiveChange).not.toHaveBeenCalled()
})

test('the switch leaves the apps that are always allowed, also when they could not be read at the start', async () => {
  const { controller, file } = atMac('broken')
  await controller.getStatus()
  const alwaysAllowedApps = [{ name: 'Notes', bundleId: 'com.apple.Notes' }]
  writeFileSync(file, JSON.stringify({ enabled: false, alwaysAllowedApps }))
  await controller.setEnabled(true)
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({ enabled: true, alwaysAllowedApps })
})

test('a click is asked for, lands on the point that the model saw, and follows the work to another display', async () => {
  const { call, ops, screen, sent } = atMac()
  expect(await call({ action: 'click', x: 640, y: 415 })).toMatchObject({
    ok: true,
    frontmost_app: 'Calculator',
    cursor: { x: 640, y: 415, on_display: true },
    screenshot: { width: 1280, height: 831 },
  })
  expect(ops()).toEqual(['probe', 'probe', 'activate', 'probe', 'click'])
  expect(sent[2]).toEqual({ op: 'activate', pid: notes.pid })
  expect(sent[4]).toMatchObject({
    x: 756,
    y: expect.closeTo(490.41),
    display_id: 1,
    capture: { exclude_window_ids: [12] },
  })
  expect((await call({ action: 'move', x: 1280, y: 0 })).error).toBe(
    'x and y must be inside the 1280x831 screenshot',
  )

  const display = { id: 2, bounds: { x: -1920, y: 0, width: 1920, height: 1080 } }
  screen.screenshot = { display, screenshot: { data: '', width: 960, height: 540 } }
  await call({ action: 'screenshot' })
  await call({ action: 'scroll', direction: 'down', x: 10, y: 10 })
  expect(sent.at(-1)).toMatchObject({ op: 'scroll', x: -1900, y: 20, display_id: 2, dx: 0, dy: -3 })
})

test('one turn holds the computer, for 40 valid calls however they overlap, and a late call never takes it again', async () => {
  const { asked, call, controller } = atMac()
  await call({ action: 'dance' })
  expect((await call(typing, 'other')).error).toMatch(/^Another chat is using/)
  const results = await Promise.all(Array.from({ length: 41 }, () => call(typing)))
  expect(results.filter(({ ok }) => ok)).toHaveLength(40)
  expect(results[40]!.error).toMatch(/^action_limit: this turn already used its 40/)

  controller.endTurn('turn')
  expect(await call(typing)).toMatchObject({ refused: 'user_stopped' })
  expect(await call(typing, 'other')).toMatchObject({ ok: true })
  expect(asked()).toEqual(['Calculator', 'Calculator'])
})

const systemSettings = (window_title: string) => ({
  name: 'Réglages',
  bundle_id: 'com.apple.systempreferences',
  window_title,
})

test.each([
  [{ frontmost: { name: 'The browser', pid: 77 } }, 'blocked_app', 'its own window'],
  [{ frontmost: { name: 'Nuvro', pid: 78 } }, 'blocked_app', 'its own window'],
  [{ frontmost: { bundle_id: 'com.apple.Passwords' } }, 'blocked_app', 'holds passwords'],
  [{ frontmost: systemSettings(' Login Items ') }, 'blocked_app', '> Login Items is private'],
  [{ frontmost: systemSettings(' ') }, 'blocked_app', 'cannot read'],
  [{ frontmost: {} }, 'blocked_app', 'could not tell'],
  [{ secure_input: true }, 'secure_input', 'Ask the person to type it.'],
])('with %j nothing is typed and nobody is asked', async (probe, refused, words) => {
  const { asked, call, ops, screen } = atMac()
  screen.probe = probe
  expect(await call(typing)).toMatchObject({
    ok: false,
    refused,
    error: expect.stringContaining(words),
    screenshot: {},
  })
  expect(ops()).not.toContain('type')
  expect(asked()).toEqual([])
})

test('a drag needs both of its apps; a no lasts for the turn, and "always" until it is taken back', async () => {
  const { askAppPermission, asked, call, controller, file, ops } = atMac()
  const drag = { action: 'drag', x: 100, y: 100, to_x: 1000, to_y: 100 }
  askAppPermission.mockResolvedValueOnce('always').mockRejectedValueOnce(new Error('No window'))
  for (const _ of [1, 2])
    expect((await call(drag)).error).toBe('The person did not allow Nuvro to use Notes.')
  expect(ops()).not.toContain('drag')

  controller.endTurn('turn')
  expect(await call(drag, 'next')).toMatchObject({ ok: true })
  expect(asked()).toEqual(['Calculator', 'Notes', 'Notes'])
  expect(JSON.parse(readFileSync(file, 'utf8')).alwaysAllowedApps).toEqual([
    { name: 'Calculator', bundleId: calculator.bundle_id },
  ])
  expect(statSync(file).mode & 0o777).toBe(0o600)
  expect((await controller.removeAllowedApp(' COM.apple.calculator')).allowedApps).toEqual([])
  expect(readFileSync(file, 'utf8')).not.toContain('Calculator')
})

test('a terminal is never allowed just once', async () => {
  const { askAppPermission, call, screen } = atMac()
  screen.probe = { frontmost: { name: 'Warp', bundle_id: 'dev.warp.Warp-Preview' } }
  expect(await call(typing)).toMatchObject({ refused: 'app_not_allowed' })
  expect(askAppPermission.mock.calls[0]![0]).toMatchObject({ requiresAlways: true })
})

test.each([onCalculator, typing])(
  'no $action reaches an app that came forward during the question',
  async args => {
    const { askAppPermission, call, ops, screen } = atMac()
    askAppPermission.mockImplementation(async () => {
      screen.probe = { app_at: notes, frontmost: notes }
      return 'once'
    })
    expect((await call(args)).error).toMatch(/^The screen changed while asking/)
    expect(ops()).not.toContain(args.action)
  },
)

test('an app is opened by the path that was agreed to, and System Settings may be', async () => {
  const { call, screen, sent } = atMac()
  expect((await call({ action: 'open_app', app: 'Nope' })).error).toBe(
    'Could not find an app named "Nope" on this Mac.',
  )
  screen.resolve_app = { ok: true, app: { ...systemSettings(''), path: '/System/Settings.app' } }
  await call({ action: 'open_app', app: 'System Settings' })
  expect(sent.at(-1)).toMatchObject({ op: 'open_app', app: '/System/Settings.app' })
})

test.each([
  ['secure_input', { refused: 'secure_input', screenshot: {} }],
  ['accessibility_denied', { refused: 'permission_missing' }],
  ['x'.repeat(400), { error: 'x'.repeat(300) }],
])('the model’s own Escape stops nothing, also when the helper fails (%#)', async (error, result) => {
  const { call, ops, screen } = atMac()
  screen.key = { ok: false, error }
  expect(await call({ action: 'key', keys: 'shift+esc' })).toMatchObject({ ok: false, ...result })
  expect(ops().join()).toContain('key released,key,key armed')
})

test('switching it off ends a wait at once, and what stood behind it never runs', async () => {
  const { call, controller, onActiveChange, onStop, ops } = atMac()
  const calls = Promise.all([call({ action: 'wait', seconds: 10 }), call(onCalculator)])
  await expect.poll(ops).toEqual(['probe'])
  expect(await controller.setEnabled(false)).toMatchObject({ enabled: false, active: false })
  expect((await calls).map(({ refused }) => refused)).toEqual(['user_stopped', 'user_stopped'])
  expect(ops()).toEqual(['probe'])
  expect(onStop.mock.calls).toEqual([['turn', 'disabled']])
  expect(onActiveChange.mock.calls.map(([active]) => active)).toEqual([true, false])
})

test('Stop does not wait for a helper that hangs, and drops what it answers later', async () => {
  const { call, controller, onStop, ops, screen } = atMac()
  let answer = (_: Fields) => {}
  screen.click = new Promise(resolve => {
    answer = resolve
  })
  const click = call(onCalculator)
  await expect.poll(ops).toContain('click')
  await Promise.all([controller.stop('esc'), controller.stop('stop_button')])
  expect(onStop.mock.calls).toEqual([['turn', 'esc']])
  answer({})
  expect(await click).toEqual({
    ok: false,
    action: 'click',
    refused: 'user_stopped',
    error: 'Stopped by the person.',
  })
})
