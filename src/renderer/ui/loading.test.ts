import { expect, test, vi } from 'vitest'
import { elapsedLabel, sceneAt, showsSoon } from './loadingTimes'
import { startPolling } from './usePoll'

test.each([
  [999, '', 'studio', false],
  [3000, '3s', 'studio', true],
  [4000, '4s', 'relay', true],
  [125_000, '2m 5s', 'relay', true],
])('after %i ms of waiting', (elapsed, label, scene, hasBoth) => {
  expect([elapsedLabel(elapsed), sceneAt(elapsed), showsSoon(elapsed)]).toEqual([label, scene, hasBoth])
})

test('a hidden window asks for nothing, and asks at once when it shows again', () => {
  vi.useFakeTimers()
  const page = Object.assign(new EventTarget(), { visibilityState: 'visible' as DocumentVisibilityState })
  const turn = (state: DocumentVisibilityState) => {
    page.visibilityState = state
    page.dispatchEvent(new Event('visibilitychange'))
  }
  const ask = vi.fn()
  const stop = startPolling(ask, 1000, 0, page)
  vi.advanceTimersByTime(2500)
  expect(ask).toHaveBeenCalledTimes(2)
  turn('hidden')
  vi.advanceTimersByTime(9000)
  expect(ask).toHaveBeenCalledTimes(2)
  turn('visible')
  expect(ask).toHaveBeenCalledTimes(3)
  stop()
  turn('visible')
  vi.advanceTimersByTime(9000)
  expect(ask).toHaveBeenCalledTimes(3)
  vi.useRealTimers()
})
