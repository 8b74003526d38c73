import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { deskWindow } from '../../../../test/support/windowDesk'
import { ERROR_PAGE } from '../../../lib/windows/recovery/errorPage'
import { attachRendererRecovery, createRetryLimit } from './rendererRecovery'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/** A watched window beside another one. */
function watched() {
  const [window, other] = [deskWindow(), deskWindow()]
  const page = window.webContents
  const metric = {
    pid: window.state.pid,
    type: 'Tab' as const,
    creationTime: 1,
    memory: { workingSetSize: 9 },
  }
  const reloadPage = vi.fn(async () => {})
  const terminate = vi.fn(() => true)
  const questions: ((response: number) => void)[] = []
  const lines: Record<string, unknown>[] = []
  const [reopenWindow, takenBack] = [vi.fn(), vi.fn()]
  attachRendererRecovery(window, {
    reloadPage,
    reopenWindow,
    mayReopen: createRetryLimit(),
    dialog: {
      showMessageBox: (_window: unknown, { signal }: { signal?: AbortSignal } = {}) =>
        new Promise(resolve => {
          signal!.onabort = takenBack
          questions.push(response => resolve({ response, checkboxChecked: false }))
        }),
    },
    processes: { allPages: () => [page, other.webContents], metrics: async () => [{ ...metric }], terminate },
    logTelemetry: (kind, fields) => lines.push({ kind, ...fields }),
    incidentContext: () => ({ view: 'chat' }),
  })
  return {
    window,
    other,
    page,
    metric,
    reloadPage,
    reopenWindow,
    terminate,
    questions,
    takenBack,
    lines,
    crash: (reason = 'crashed') => page.emit('render-process-gone', {}, { reason, exitCode: 1 }),
    async hang() {
      window.emit('unresponsive')
      await pass(10_000)
    },
    async answer(button: number) {
      questions.at(-1)!(button)
      await pass(0)
    },
  }
}
type Watched = ReturnType<typeof watched>

test('crashes and shortcuts count for a minute, and a clean exit not at all', async () => {
  const { page, crash, lines } = watched()
  page.emit('before-input-event', {}, { key: 't', meta: true })
  page.emit('before-input-event', {}, { key: 'k', meta: true })
  crash('clean-exit')
  for (const pause of [5000, 5000, 50_000, 5000]) {
    await pass(pause)
    crash()
  }
  await pass(0)
  expect(
    lines.map(({ reloaded, lastTabShortcut, shortcutAgeMs }) => [reloaded, lastTabShortcut, shortcutAgeMs]),
  ).toEqual([
    [true, 'Mod+T', 5000],
    [true, 'Mod+T', 10_000],
    [false, 'Mod+T', 60_000],
    [true, undefined, undefined],
  ])
})

test('a reload that fails shows the error page, unless a newer one has begun', async () => {
  const { window, crash, reloadPage } = watched()
  reloadPage.mockRejectedValueOnce(new Error('aborted'))
  crash()
  crash()
  await pass(60_000)
  expect(window.loadURL).not.toHaveBeenCalled()
  reloadPage.mockRejectedValueOnce(new Error('not found'))
  crash()
  await pass(0)
  expect(window.loadURL).toHaveBeenCalledExactlyOnceWith(ERROR_PAGE)
})

test('one question for each hang, which goes with it, and a late answer does nothing', async () => {
  const { window, hang, answer, questions, takenBack, reloadPage, lines } = watched()
  await hang()
  await answer(1)
  await hang()
  expect([questions.length, takenBack.mock.calls.length]).toEqual([1, 0])
  window.emit('responsive')
  expect(takenBack).toHaveBeenCalledOnce()
  await hang()
  window.emit('responsive')
  window.emit('unresponsive')
  window.emit('responsive')
  window.emit('unresponsive')
  await answer(0)
  expect(lines.map(({ hungMs }) => hungMs)).toEqual([
    undefined,
    20_000,
    undefined,
    10_000,
    undefined,
    0,
    undefined,
  ])
  expect(reloadPage).not.toHaveBeenCalled()
})

test.each<[string, (scene: Watched) => unknown, number]>([
  ['is ended when the reload does not get through', () => {}, 1],
  ['lives when it answers again', ({ window }) => window.emit('responsive'), 0],
  ['lives when the page has loaded', ({ page }) => page.emit('did-finish-load'), 0],
  ['lives when it serves another window too', ({ window, other }) => (other.state.pid = window.state.pid), 0],
  ['is not taken for a later one with its id', ({ metric }) => metric.creationTime++, 0],
])('a hung process %s', async (_, meanwhile, endings) => {
  const scene = watched()
  await scene.hang()
  await scene.answer(0)
  meanwhile(scene)
  await pass(2000)
  expect(scene.reloadPage).toHaveBeenCalledOnce()
  expect(scene.terminate).toHaveBeenCalledTimes(endings)
})

test('a window that is lost again and again is given up', () => {
  const { window, reopenWindow } = watched()
  for (const _ of [1, 2, 3]) window.emit('lost', {}, { reason: 'killed', exitCode: 9 })
  expect(reopenWindow).toHaveBeenCalledTimes(2)
})
