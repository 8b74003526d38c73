/**
 * The only notification center, and where its rows are shown: in every window, as banners and on the application's
 * icon.
 */
import type { MainBridge } from '../../../bridge/main'
import type { BrowserWindow } from '../../../shell'
import { type Notice, shownRow } from '../../lib/notifications/notice'
import { createNotificationCenter, type NotificationCenter } from '../../lib/notifications/notificationCenter'
import { createSystemBanners, type SystemNotices } from '../../lib/notifications/systemBanners'
import type { Page } from '../../lib/security/pages'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'
import { type ChatAttention, chatBadgeCount } from '../../lib/threads/chatAttention'
import { bringToFront } from '../../lib/windows/bringToFront'

export type NoticeWindow = { webContents: Page } & Pick<
  BrowserWindow,
  'isFocused' | 'isVisible' | 'isMinimized' | 'restore' | 'show' | 'focus'
>

export interface NotificationsNeeds {
  bridge: MainBridge
  journalPath: string
  Notification: SystemNotices
  setBadge: (text: string) => void
  mainAppWindows: () => readonly NoticeWindow[]
  attention: Pick<ChatAttention, 'entries' | 'onChange'>
  logTelemetry: LogTelemetry
}

export function notificationsFeature(needs: NotificationsNeeds): NotificationCenter {
  const { bridge, journalPath, Notification, setBadge, mainAppWindows, attention, logTelemetry } = needs
  const center = createNotificationCenter({
    journalPath,
    banners: createSystemBanners(Notification, followBanner),
    onUnreadChange: broadcastNotificationUnread,
  })

  bridge.handle('listNotifications', async () => {
    await center.ready()
    return center.unread().map(shownRow)
  })

  bridge.handle('markNotificationRead', async ({ id }) => {
    const answer = await center.markRead(id)
    // The window showed a row that no longer exists, perhaps because it has expired.
    if (!answer.changed) broadcastNotificationUnread()
    return answer
  })

  attention.onChange(setChatDockBadge)
  // Waiting chats may have been listed before this area was created.
  setChatDockBadge()
  return center

  function broadcastNotificationUnread(): void {
    setChatDockBadge()
    const pages = mainAppWindows().map(({ webContents }) => webContents)
    bridge.push(pages, 'onNotificationsChanged', center.unread().map(shownRow))
  }

  function setChatDockBadge(): void {
    setBadge(String(chatBadgeCount({ attention: attention.entries(), unreadRows: center.unread() }) || ''))
  }

  function followBanner({ action, source, meta }: Notice): void {
    const [window] = mainAppWindows()
    if (window) {
      bringToFront(window)
      bridge.push(window.webContents, 'onNotificationAction', action ?? {})
    }
    if (source === 'turn-done')
      logTelemetry('turn_done_notice_click', { needsUser: meta?.needsUser === true })
  }
}
