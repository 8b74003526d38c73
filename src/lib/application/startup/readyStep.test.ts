import { expect, test, vi } from 'vitest'
import { guardReadyStep } from './readyStep'

test.each([
  ['the person reads why', () => Promise.resolve()],
  ['even when no box can be drawn', () => Promise.reject(new Error('no browser'))],
])('a ready step that fails is noted and ends the process: %s', async (_, showBox) => {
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
    exit: code => steps.push(code),
  })()
  quiet.mockRestore()
  expect(steps).toEqual([
    'app-when-ready-failed',
    ['main_ready_failed', { message: 'wired twice' }],
    expect.stringContaining('wired twice'),
    1,
  ])
})
