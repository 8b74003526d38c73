import type { MainBridge } from '../../../bridge/main'
import type { BrowserWindow } from '../../../shell'
import type { PageMessage } from '../../lib/security/pages'
import { themePreference } from '../../lib/windows/windowBackground'
import { windowIdentifier } from '../../lib/windows/windowTarget'
import type { MainWindows } from './mainWindows'

export interface WindowRequestsNeeds {
  bridge: MainBridge
  windows: Pick<MainWindows, 'createWindow'>
  windowOf: (message: PageMessage) => BrowserWindow | null
  windowBackgroundForTheme: (preference?: unknown) => string
}

export function windowRequestsFeature({
  bridge,
  windows,
  windowOf,
  windowBackgroundForTheme,
}: WindowRequestsNeeds): void {
  bridge.handle('newWindow', target => {
    const threadId = windowIdentifier(target?.threadId)
    const projectId = windowIdentifier(target?.projectId)
    const { id } = windows.createWindow({ projectId, threadId, fresh: !threadId })
    return { ok: true, windowId: id }
  })

  const taken = new Set<string>()
  bridge.handle('takeOnce', ({ key }) => {
    const isFirst = !taken.has(key)
    taken.add(key)
    return isFirst
  })

  bridge.handle('setThemePreference', (payload, message) => {
    const preference = themePreference(payload?.preference)
    windowOf(message)?.setBackgroundColor(windowBackgroundForTheme(preference))
    return { ok: true, preference }
  })
}
