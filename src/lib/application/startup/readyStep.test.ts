import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { guardReadyStep } from './readyStep'

const unwritable = Object.assign(new Error('ENOENT: mkdir'), {
  code: 'ENOENT',
  syscall: 'mkdir',
  path: join(import.meta.dirname, '.config/Nuvro/Browser'),
})

test.each([
  ['in a box', new Error('wired twice'), true, 'wired twice'],
  ['by the system when no box can be drawn', new Error('wired twice'), false, 'wired twice'],
  [
    'without codes where the person can mend it',
    unwritable,
    false,
    `It may not write in ${import.meta.dirname}.`,
  ],
])('a ready step that fails is noted, told %s, and ends the process', async (_, error, hasBox, reason) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const quiet = vi.spyOn(console, 'error').mockImplementation(() => {})
  const steps: unknown[] = []
  const failing = () => {
    throw error
  }
  await guardReadyStep(failing, {
    writeLaunchTrace: event => steps.push(event),
    rawEmitBootTelemetry: (kind, fields) => steps.push([kind, fields]),
    dialog: {
      showMessageBox({ detail }) {
        steps.push(detail)
        return hasBox ? Promise.resolve() : Promise.reject(new Error('no browser'))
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
    ['main_ready_failed', { message: error.message }],
    expect.stringContaining(reason),
    ...(hasBox ? [] : [{ title: 'Nuvro could not start.', body: expect.stringContaining(reason) }]),
    1,
  ])
})
