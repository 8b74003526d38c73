import { expect, onTestFinished, test, vi } from 'vitest'
import { type PowerEvent, PowerMonitor } from '.'

test('a sleep of the computer is told once, whoever notices it; a busy moment is not', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  let missed = 0
  let systemTells = (_event: PowerEvent) => {}
  const monitor = new PowerMonitor({
    now: () => Date.now() + missed,
    system: async () => ({ watch: async tell => (systemTells = tell), idleMs: async () => 0 }),
  })
  const heard: string[] = []
  monitor.on('suspend', () => heard.push('suspend'))
  monitor.on('resume', () => heard.push('resume'))

  missed += 5_000
  vi.advanceTimersByTime(30_000)
  expect(heard).toEqual([])

  missed += 3_600_000
  vi.advanceTimersByTime(30_000)
  expect(heard.splice(0)).toEqual(['suspend', 'resume'])

  await vi.advanceTimersByTimeAsync(0)
  systemTells('suspend')
  expect(heard).toEqual(['suspend'])
  missed += 3_600_000
  vi.advanceTimersByTime(10_000)
  systemTells('resume')
  vi.advanceTimersByTime(30_000)
  expect(heard).toEqual(['suspend', 'resume'])
})
