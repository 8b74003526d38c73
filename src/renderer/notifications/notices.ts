import { createStore } from 'zustand/vanilla'
import type { NotificationActionPayload, NotificationCenterRow } from '../../types'
import { perWindow, type Workbench } from '../frame'

interface NoticesState {
  /** The unread ones, oldest first. Nothing until they are known. */
  rows?: readonly NotificationCenterRow[]
  failure?: 'load' | 'dismiss'
  /** The notice that was followed last, until its view has taken it. */
  followed?: NotificationActionPayload
}

export const noticesOf = perWindow(createNotices)

function createNotices({ bridge, chats, navigation, projects, slots }: Workbench) {
  const state = createStore<NoticesState>(() => ({}))
  const take = (rows: NotificationCenterRow[]) => state.setState({ rows, failure: undefined })
  const load = () => bridge.listNotifications().then(take, () => state.setState({ failure: 'load' }))

  /** What takes the person to where a notice leads. Nothing where this window has no such place. */
  function wayTo(action: NotificationActionPayload | null): (() => void) | undefined {
    const { view, id, projectId, threadId } = action ?? {}
    if (projectId && threadId && projects.find(projectId))
      return () => void chats.selectThread(projectId, threadId)
    if (
      (view === 'teamHub' || view === 'inbox' || view === 'calendar' || view === 'crm') &&
      slots.views.has(view)
    )
      return () => {
        state.setState({ followed: { view, id } })
        navigation.go({ mainView: view })
      }
    return undefined
  }

  return {
    state,
    load,
    wayTo,

    start(): void {
      bridge.onNotificationsChanged(take)
      bridge.onNotificationAction(action => wayTo(action)?.())
      void load()
    },

    async dismiss(rows: readonly NotificationCenterRow[]): Promise<void> {
      try {
        await Promise.all(rows.map(({ id }) => bridge.markNotificationRead(id)))
      } catch {
        state.setState({ failure: 'dismiss' })
      }
    },
  }
}
