/** Notifications for events that the person may have missed. */
import { join } from 'node:path'
import { app, Notification } from '../../shell'
import { notificationsFeature } from '../features/notifications/notifications'
import { turnDoneFeature } from '../features/notifications/turnDone'
import { safeNuvroSlug } from '../lib/members/identity'
import { memberNameIn } from '../lib/members/memberFiles'
import { runNotificationCatchup } from '../lib/notifications/launchCatchup'
import type { NotificationCenter } from '../lib/notifications/notificationCenter'
import { createNotificationSources, type NotificationSources } from '../lib/notifications/notificationSources'
import { folderOf } from '../lib/projects/projectPaths'
import { createLoopState } from '../lib/teamHub/loopState'
import type { Areas } from '.'
import { notificationsSlots } from './slots'

export interface NotificationsArea {
  center: NotificationCenter
  /** For areas that read mail, contacts or the calendar, or that notice the end of a mission or a member's tick. */
  sources: NotificationSources
}

export function assembleNotifications(areas: Areas): NotificationsArea {
  const { dataFolder, files, home, telemetry } = areas.launch
  const { logTelemetry } = telemetry
  const { bridge } = areas.security
  const { accompany, mainAppWindows } = areas.windows
  const { othersProjectIds, readProjectsAsync } = areas.projects

  const center = notificationsFeature({
    bridge,
    journalPath: join(dataFolder, 'notifications.jsonl'),
    Notification,
    setBadge: text => app.dock.setBadge(text),
    mainAppWindows,
    attention: areas.threads.attention,
    logTelemetry,
  })
  const { windowFocused } = turnDoneFeature({
    bridge,
    center,
    Notification,
    bounceDock: () => app.dock.bounce('informational'),
    mainAppWindows,
    shownChats: areas.chat.shownChats,
    othersProjectIds,
    async nameOfMember(projectId, slug) {
      const root = folderOf((await readProjectsAsync()).find(({ id }) => id === projectId) ?? {})
      return root && safeNuvroSlug(slug) ? memberNameIn(root, slug) : slug
    },
    logTelemetry,
  })
  accompany({ opened: window => window.on('focus', () => windowFocused(window.webContents.id)) })

  const sources = createNotificationSources(center, Date.now, areas.account.whoIsIn, othersProjectIds)
  sources.forgetOthers().catch(() => {})
  sources.startSoonSweep()

  const { readTarquenLoopState } = createLoopState({ home, queueFileOperation: files.queueFileOperation })
  runNotificationCatchup({
    center,
    watermarkPath: join(dataFolder, 'notification-catchup.json'),
    projectRoots: async () => (await readProjectsAsync()).flatMap(({ path }) => path || []),
    loopStateAfterResume: () => notificationsSlots(areas).loopResumeAttempted().then(readTarquenLoopState),
    // After a failure, the next launch checks again.
  }).catch(() => {})

  return { center, sources }
}
