import { expect, onTestFinished, test, vi } from 'vitest'
import { PowerMonitor } from './powerMonitor'

test('a sleep of the computer is told once it wakes, a busy moment is not', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  let missed = 0
  const monitor = new PowerMonitor({ now: () => Date.now() + missed })
  const heard: string[] = []
  monitor.on('suspend', () => heard.push('suspend'))
  monitor.on('resume', () => heard.push('resume'))

  missed += 5_000
  vi.advanceTimersByTime(30_000)
  expect(heard).toEqual([])

  missed += 3_600_000
  vi.advanceTimersByTime(30_000)
  expect(heard).toEqual(['suspend', 'resume'])
})
