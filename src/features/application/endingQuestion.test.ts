import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { fakeWindow } from '../../../test/support/fakeWindow'
import { createEndingQuestion } from './endingQuestion'

const [YES, CANCEL] = [0, 1]

function open(platform: NodeJS.Platform, count: number) {
  const app = Object.assign(new EventEmitter(), { quit: vi.fn() })
  const windows = Array.from({ length: count }, () => {
    const window = Object.assign(new EventEmitter(), fakeWindow(), { closed: false, close: () => {} })
    window.close = () => {
      const preventDefault = vi.fn()
      window.emit('close', { preventDefault })
      window.closed = preventDefault.mock.calls.length === 0
    }
    return window
  })
  const [first] = windows
  const running = [{ what: 'a reply', pageId: first!.webContents.id }, { what: 'Basil’s work' }]
  const showMessageBox = vi.fn(async (_: unknown, _question: { message: string; detail: string }) => ({
    response: CANCEL,
  }))
  const question = createEndingQuestion({
    app,
    platform,
    dialog: { showMessageBox },
    runningWork: { list: async () => running },
    openWindows: () => windows,
  })
  windows.forEach(question.watch)
  const asked = () => showMessageBox.mock.calls.map(([, { message, detail }]) => `${message} ${detail}`)
  const settle = () => new Promise(setImmediate)
  return { app, windows, running, showMessageBox, asked, settle }
}

test.each([
  ['linux', 1, 'Quit Nuvro? This ends:\n• a reply\n• Basil’s work'],
  ['linux', 2, 'Close this window? This ends:\n• a reply'],
  ['darwin', 1, 'Close this window? This ends:\n• a reply'],
] as const)('on %s, closing one of %i windows names what ends with it', async (platform, count, text) => {
  const { windows, running, showMessageBox, asked, settle } = open(platform, count)
  const [window] = windows
  window!.close()
  await settle()
  expect([asked(), window!.closed]).toEqual([[text], false])

  showMessageBox.mockResolvedValueOnce({ response: YES })
  window!.close()
  await settle()
  expect(window!.closed).toBe(true)

  running.length = 0
  windows.at(-1)!.close()
  await settle()
  expect([windows.at(-1)!.closed, asked().length]).toEqual([true, 2])
})

test('a question that can’t be shown ends nothing, and the next try asks', async () => {
  const { windows, showMessageBox, asked, settle } = open('linux', 1)
  showMessageBox.mockRejectedValueOnce(new Error('The window has gone.'))
  for (const asks of [1, 2]) {
    windows[0]!.close()
    await settle()
    expect([windows[0]!.closed, asked().length]).toEqual([false, asks])
  }
})

test('a quit that the person did not choose asks nobody', async () => {
  const { app, windows, asked, settle } = open('linux', 1)
  app.emit('before-quit')
  windows[0]!.close()
  await settle()
  expect([windows[0]!.closed, asked()]).toEqual([true, []])
})
