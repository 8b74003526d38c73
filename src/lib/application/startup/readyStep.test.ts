import { expect, onTestFinished, test, vi } from 'vitest'
import { guardReadyStep } from './readyStep'

test.each([
  ['in a box', () => Promise.resolve(), []],
  [
    'by the system when no box can be drawn',
    () => Promise.reject(new Error('no browser')),
    [{ title: 'Nuvro could not start.', body: 'wired twice' }],
  ],
])('a ready step that fails is noted, told %s, and ends the process', async (_, showBox, notices) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const quiet = vi.spyOn(console, 'error').mockImplementation(() => {})
  const steps: unknown[] = []
  const failing = () => {
    throw new Error('wired twice')
  }
  await guardReadyStep(failing, {
    writeLaunchTrace: event => steps.push(event),
    rawEmitBootTelemetry: (kind, fields) => steps.push([kind, fields]),
    dialog: {
      showMessageBox({ detail }) {
        steps.push(detail)
        return showBox()
      },
    },
    Notification: class {
      constructor(readonly notice: object) {}
      show = () => steps.push(this.notice)
    },
    exit: code => steps.push(code),
  })()
  vi.runAllTimers()
  quiet.mockRestore()
  expect(steps).toEqual([
    'app-when-ready-failed',
    ['main_ready_failed', { message: 'wired twice' }],
    expect.stringContaining('wired twice'),
    ...notices,
    1,
  ])
})
