import { EventEmitter } from 'node:events'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import type { BrowserWindow } from '../../../shell'
import { PowerMonitor } from '../../../shell/power'
import { installActivityGate } from './activityGate'

test('the monitor runs while a window can be seen, and is told of each return', async () => {
  let isMinimized = false
  const window = Object.assign(new EventEmitter(), {
    isVisible: () => true,
    isMinimized: () => isMinimized,
  }) as BrowserWindow
  const power = new PowerMonitor({ system: () => Promise.reject() })
  const monitor = { setActive: vi.fn(), grace: vi.fn() }
  installActivityGate({
    monitor,
    power,
    windows: { mainAppWindows: () => [window], accompany: companion => companion.opened?.(window, {}) },
  })

  window.emit('show')
  await nextTurn()
  for (const event of ['lock-screen', 'suspend', 'resume', 'unlock-screen'] as const) power.emit(event)
  window.emit('minimize')
  isMinimized = true
  await nextTurn()
  expect(monitor.setActive.mock.calls.flat()).toEqual([true, false, false, false, true, false])
  expect(monitor.grace).toHaveBeenCalledTimes(2)
})
