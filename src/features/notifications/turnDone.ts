/**
 * Notifies of a reply that was finished out of sight, and removes the notice once its chat was seen. A chat counts as
 * seen only if its own window has the focus, not any window of the application.
 */
import type { MainBridge } from '../../../bridge/main'
import { HOUR_MS, isRecent } from '../../lib/base/durations'
import type { ShownChats } from '../../lib/chat/ownership/shownChats'
import { type Notice, rowThreadId } from '../../lib/notifications/notice'
import { COALESCE_WINDOW_MS, type NotificationCenter } from '../../lib/notifications/notificationCenter'
import type { SystemNotices } from '../../lib/notifications/systemBanners'
import { buildTurnDoneNotice } from '../../lib/notifications/turnDoneNotice'
import type { LogTelemetry } from '../../lib/telemetry/logTelemetry'
import type { NoticeWindow } from './notifications'

export interface TurnDoneNeeds {
  bridge: MainBridge
  center: NotificationCenter
  Notification: Pick<SystemNotices, 'isSupported'>
  bounceDock: () => void
  mainAppWindows: () => readonly NoticeWindow[]
  shownChats: Pick<ShownChats, 'visibleIn' | 'watch'>
  othersProjectIds: () => Promise<string[]>
  /** The displayed name, as the slug contains only plain letters. */
  nameOfMember: (projectId: string, slug: string) => Promise<string>
  logTelemetry: LogTelemetry
}

export function turnDoneFeature(needs: TurnDoneNeeds): { windowFocused(pageId: number): void } {
  const { bridge, center, Notification, bounceDock, mainAppWindows, shownChats, logTelemetry } = needs

  const chatsInView = (): string[] =>
    mainAppWindows()
      .filter(window => window.isFocused() && window.isVisible() && !window.isMinimized())
      .flatMap(({ webContents }) => shownChats.visibleIn(webContents.id))

  bridge.handle('notifyTurnDone', async turn => {
    const { projectId, threadId, teamMember } = turn
    const memberName = turn.memberName ?? (teamMember && (await needs.nameOfMember(projectId, teamMember)))
    const windowFocused = chatsInView().includes(threadId)
    const notice = buildTurnDoneNotice({ ...turn, memberName, windowFocused })
    if (!notice.show) return { shown: false, reason: notice.reason }
    if (!Notification.isSupported()) return { shown: false, reason: 'unsupported' }
    // The turn may have begun before another person signed in.
    const isOthers = (await needs.othersProjectIds()).includes(projectId)
    if (isOthers) return { shown: false, reason: 'of another account' }
    const { title, body, needsUser } = notice
    // A repeated notice keeps its title, so "finished" must not stay for a chat that needs the person now. "Needs you"
    // stays: messages that wait go out by themselves, also after a question or a failure.
    const isOfChat = (row: Notice) => rowThreadId(row) === threadId
    const isOutdated = (row: Notice) => needsUser && isOfChat(row) && !row.meta?.needsUser
    const { cleared } = await center.markReadWhere(rows => rows.filter(isOutdated).map(({ id }) => id))
    const needsUserStill =
      !needsUser &&
      center
        .unread()
        .some(row => isOfChat(row) && row.meta?.needsUser && isRecent(row.acceptedAt, COALESCE_WINDOW_MS))
    const emitted = await center.emit({
      kind: 'turn-done',
      source: 'turn-done',
      title,
      // A repeated notice without a text keeps the one before it: what the chat needs.
      body: needsUserStill ? '' : body,
      dedupeKey: threadId,
      isReplacement: cleared > 0,
      action: { view: 'thread', id: threadId, threadId, projectId, ...(teamMember && { teamMember }) },
      ttlMs: 48 * HOUR_MS,
      meta: { needsUser },
    })
    if (!emitted.ok) return { shown: false, reason: emitted.error }
    if (needsUser) bounceDock()
    logTelemetry('turn_done_notice', { needsUser, unseen: center.unreadCount() })
    return { shown: true, title }
  })

  function markSeen(threadIds: readonly string[]): void {
    center
      .markReadWhere(rows => rows.filter(row => threadIds.includes(rowThreadId(row))).map(({ id }) => id))
      // After a failure, the rows stay until the next check.
      .catch(() => {})
  }

  shownChats.watch(() => markSeen(chatsInView()))
  // The first window shows its chat before this area exists.
  markSeen(chatsInView())

  // Rows without a chat count as seen in any window.
  return { windowFocused: pageId => markSeen(['', ...shownChats.visibleIn(pageId)]) }
}
