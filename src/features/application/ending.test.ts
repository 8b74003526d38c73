import { EventEmitter } from 'node:events'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { RunningThing } from '../../lib/application/requests/runningWork'
import { MINUTE_MS } from '../../lib/base/durations'
import { installEnding } from './ending'

function running(platform: NodeJS.Platform = 'linux', atWork: RunningThing[] = []) {
  const steps: string[] = []
  const step = (name: string) => () => void steps.push(name)
  let closed = () => {}
  const last = new Promise<void>(resolve => (closed = resolve))
  const windows = { isOpen: true, hasAny: () => windows.isOpen, createWindow: step('window opened') }
  const app = Object.assign(new EventEmitter(), {
    letNextCopyWait: step('next copy waits'),
    /** Like the shell: a quit goes on unless a listener prevents it. */
    quit() {
      const preventDefault = vi.fn()
      app.emit('before-quit', { preventDefault })
      steps.push(preventDefault.mock.calls.length > 0 ? 'held' : 'quits')
    },
  })
  installEnding({
    app,
    platform,
    windows,
    openWindows: () => [
      { farewell: () => ({ heard: (async () => void steps.push('page says farewell'))(), over: last }) },
    ],
    turns: {
      flushText: () => {
        throw new Error('window gone')
      },
      endAll: ({ status }) => steps.push(`turns end: ${status}`),
    },
    telemetryWriter: { flushSync: step('log written') },
    runningWork: { endUpkeep: step('upkeep ended'), endAll: step('work ended'), list: async () => atWork },
    beforeQuit: [async () => void steps.push('drafts saved'), () => Promise.reject('stuck')],
    limitMs: 300,
  })
  return { app, steps, windows, close: () => closed() }
}

test.each([
  ['has ended', true],
  ['never ends', false],
])('a quit goes on when what it waits for %s', async (_, ends) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { app, steps, close } = running()
  const pass = ['upkeep ended', 'turns end: app_quit', 'log written', 'work ended']
  const held = [...pass, 'next copy waits', 'page says farewell', 'held', 'drafts saved']
  app.quit()
  await vi.waitFor(() => expect(steps).toEqual(held))
  if (ends) close()
  await vi.waitFor(() => expect(steps).toEqual([...held, ...pass, 'quits']))
})

test.each([
  ['browser-lost', 'linux', true, 'held'],
  ['browser-lost', 'darwin', true, 'held'],
  ['window-all-closed', 'linux', false, 'held'],
  ['window-all-closed', 'darwin', false, undefined],
  ['second-instance', 'darwin', false, 'window opened'],
  ['second-instance', 'linux', true, undefined],
  ['activate', 'darwin', false, 'window opened'],
  ['activate', 'darwin', true, undefined],
] as const)('%s on %s, with a window open: %s', (event, platform, isOpen, outcome) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { app, steps, windows } = running(platform)
  windows.isOpen = isOpen
  app.emit(event)
  expect(steps.at(-1)).toBe(outcome)
})

test.each([
  ['with the work that outlasts its windows', [true], true],
  ['never, once the person has closed a window that they opened since', [true, false], false],
])('on a Mac, the menu bar’s Quit ends the application %s', async (_when, closings, ends) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const atWork: RunningThing[] = [{ what: 'Basil’s work' }, { what: 'sleep in a terminal', pageId: 1 }]
  const { app, steps, windows } = running('darwin', atWork)
  windows.isOpen = false
  for (const wasTaken of closings) {
    app.emit('window-all-closed', wasTaken)
    await vi.advanceTimersByTimeAsync(MINUTE_MS)
  }
  expect(steps).toEqual([])
  atWork.shift()
  await vi.advanceTimersByTimeAsync(MINUTE_MS)
  expect(steps.includes('held')).toBe(ends)
})

test('another end on the way out cuts nothing short, and a click on the icon opens nothing', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { app, steps, windows } = running()
  app.emit('browser-lost')
  app.emit('window-all-closed')
  windows.isOpen = false
  app.emit('activate')
  await vi.waitFor(() => expect(steps).toContain('drafts saved'))
  expect(steps).not.toContain('quits')
  expect(steps).not.toContain('window opened')
})
