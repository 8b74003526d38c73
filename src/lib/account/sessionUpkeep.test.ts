import { expect, onTestFinished, test, vi } from 'vitest'
import type { NuvroSession } from './nuvroSession'
import { createSessionUpkeep } from './sessionUpkeep'

test('a computer that stays on for days looks after its sign-in', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const ensureFresh = vi.fn()
  const { startNuvroSessionRenewLoop } = createSessionUpkeep({
    session: { ensureFresh } as unknown as NuvroSession,
    loadNuvroCredsAsync: async () => ({ token: 't', refreshToken: 'r' }),
    env: {},
  })
  const stop = startNuvroSessionRenewLoop()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(ensureFresh).toHaveBeenCalledWith({ token: 't', refreshToken: 'r' }, { trigger: 'timer' })
  await vi.advanceTimersByTimeAsync(12 * 3_600_000)
  expect(ensureFresh).toHaveBeenCalledTimes(3)
  stop()
  await vi.advanceTimersByTimeAsync(12 * 3_600_000)
  expect(ensureFresh).toHaveBeenCalledTimes(3)
})
