import type { MainBridge } from '../../../bridge/main'
import type { ClockNotice } from '../../lib/apps/clock/clockState'
import { createDesktopClock } from '../../lib/apps/clock/desktopClock'
import { refuse } from '../../lib/base/answers'
import type { PageMessage } from '../../lib/security/pages'

export interface ClockNeeds {
  bridge: MainBridge
  isTrustedSender(message: PageMessage): boolean
  file: string
  app: { once(event: 'will-quit', listener: () => void): unknown }
  powerMonitor: { on(event: 'suspend' | 'resume', listener: () => void): unknown }
  Notification: { isSupported(): boolean; new (notice: ClockNotice): { show(): void } }
}

export function registerClockDesktop(needs: ClockNeeds): void {
  const { bridge, isTrustedSender, file, app, powerMonitor, Notification } = needs
  const clock = createDesktopClock({
    file,
    notify(notice) {
      if (Notification.isSupported()) new Notification(notice).show()
    },
  })
  bridge.handle('clock', (request, message) =>
    isTrustedSender(message) ? clock.request(request) : refuse('Untrusted window.'),
  )
  powerMonitor.on('suspend', clock.suspend)
  powerMonitor.on('resume', clock.resume)
  app.once('will-quit', clock.close)
  void clock.request({ op: 'read' })
}
