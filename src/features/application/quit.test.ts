import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { installQuitRoutine } from './quit'

test('a quit closes turns before the log, survives a failing step and waits once for what must close', async () => {
  const steps: string[] = []
  const step = (name: string) => () => void steps.push(name)
  let closed = () => {}
  const app = Object.assign(new EventEmitter(), { quit: () => quit() })
  /** Like the shell: a quit goes on unless a listener prevents it. */
  function quit() {
    const preventDefault = vi.fn()
    app.emit('before-quit', { preventDefault })
    steps.push(preventDefault.mock.calls.length > 0 ? 'held' : 'quits')
  }
  vi.spyOn(console, 'error').mockImplementation(() => {})
  installQuitRoutine({
    app,
    turns: {
      flushText: () => {
        throw new Error('window gone')
      },
      endAll: ({ status }) => steps.push(`turns end: ${status}`),
    },
    telemetryWriter: { flushSync: step('log written') },
    runningWork: { endUpkeep: step('upkeep ended'), endAll: step('work ended') },
    closeBeforeQuit: [() => new Promise<void>(resolve => (closed = resolve)), () => Promise.reject('stuck')],
  })

  const pass = ['upkeep ended', 'turns end: app_quit', 'log written', 'work ended']
  quit()
  expect(steps).toEqual([...pass, 'held'])
  closed()
  await vi.waitFor(() => expect(steps).toEqual([...pass, 'held', ...pass, 'quits']))
})
