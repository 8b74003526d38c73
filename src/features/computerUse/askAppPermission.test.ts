import { expect, onTestFinished, test, vi } from 'vitest'
import { askComputerUseAppPermission } from './askAppPermission'

test('the question about a terminal has no "once", shows one line of its name, and says no after a minute', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const unanswered = vi.fn(
    ({ signal, cancelId }) =>
      new Promise(resolve => signal.addEventListener('abort', () => resolve({ response: cancelId }))),
  )
  const question = { name: `Ter\r\n${'m'.repeat(200)}`, bundleId: '', requiresAlways: true }
  const answer = askComputerUseAppPermission(unanswered as never, question, new AbortController().signal)
  expect(unanswered.mock.calls[0]![0]).toMatchObject({
    message: `Let Nuvro use Ter ${'m'.repeat(76)}?`,
    buttons: ['Always allow', "Don't allow"],
    defaultId: 1,
  })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await answer).toBe('deny')
})
