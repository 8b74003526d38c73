import { createStore } from 'zustand/vanilla'
import type { NotificationActionPayload, NotificationCenterRow } from '../../types'
import { perWindow, type Workbench } from '../frame'

interface NoticesState {
  /** The unread notices, oldest first. Undefined until they are loaded. */
  rows?: readonly NotificationCenterRow[]
  failure?: 'load' | 'dismiss'
  /** The last notice that was clicked, until its view has handled it. */
  followed?: NotificationActionPayload
}

export const noticesOf = perWindow(createNotices)

function createNotices({ bridge, chats, navigation, projects, slots }: Workbench) {
  const state = createStore<NoticesState>(() => ({}))
  const take = (rows: NotificationCenterRow[]) => state.setState({ rows, failure: undefined })
  const load = () => bridge.listNotifications().then(take, () => state.setState({ failure: 'load' }))

  /** Returns the function that opens a notice's target. Undefined if this window has no such place. */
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
