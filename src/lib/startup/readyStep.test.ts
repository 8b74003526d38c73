import { expect, test, vi } from 'vitest'
import { guardReadyStep } from './readyStep'

test.each([
  ['the person reads why', async () => {}],
  [
    'even when no box can be drawn',
    () => {
      throw new Error('no browser')
    },
  ],
])('a ready step that fails is noted and ends the process: %s', async (_, showMessageBox) => {
  const steps: unknown[] = []
  const quiet = vi.spyOn(console, 'error').mockImplementation(() => {})
  await guardReadyStep(
    () => {
      throw new Error('wired twice')
    },
    {
      writeLaunchTrace: event => steps.push(event),
      rawEmitBootTelemetry: (kind, fields) => steps.push([kind, fields]),
      dialog: {
        showMessageBox: async box => {
          steps.push(box.detail)
          await showMessageBox()
        },
      },
      exit: code => steps.push(code),
    },
  )()
  quiet.mockRestore()
  expect(steps).toEqual([
    'app-when-ready-failed',
    ['main_ready_failed', { message: 'wired twice' }],
    expect.stringContaining('wired twice'),
    1,
  ])
})
