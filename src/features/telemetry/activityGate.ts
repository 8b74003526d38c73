/** Lets the lag monitor measure only while the application is visible. */
import type { powerMonitor } from '../../../shell'
import type { LagMonitor } from '../../lib/telemetry/stalls/lagMonitor'
import type { MainWindows } from '../windows/mainWindows'

const WINDOW_EVENTS = ['ready-to-show', 'show', 'hide', 'minimize', 'restore', 'focus', 'closed'] as const

export interface ActivityGateNeeds {
  monitor: LagMonitor
  windows: Pick<MainWindows, 'accompany' | 'mainAppWindows'>
  power: Pick<typeof powerMonitor, 'on'>
}

export function installActivityGate({ monitor, windows, power }: ActivityGateNeeds): void {
  const away = new Set<'suspend' | 'lock-screen'>()
  const isSeen = () => windows.mainAppWindows().some(window => window.isVisible() && !window.isMinimized())
  const evaluate = () => monitor.setActive(away.size === 0 && isSeen())
  // A window reports a change before it is complete.
  const evaluateSoon = () => void setImmediate(evaluate)

  windows.accompany({
    opened(window) {
      for (const event of WINDOW_EVENTS) window.on(event, evaluateSoon)
    },
    // A window counts as one of the application's only once its page has loaded.
    firstLoaded: evaluateSoon,
  })

  for (const [leaves, returns] of [
    ['suspend', 'resume'],
    ['lock-screen', 'unlock-screen'],
  ] as const) {
    power.on(leaves, () => {
      away.add(leaves)
      evaluate()
    })
    power.on(returns, () => {
      away.delete(leaves)
      monitor.grace()
      evaluate()
    })
  }
}
