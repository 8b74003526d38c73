/** The menu-bar item's notifications. A click on any of them opens the app. */
import type { Notification, NotificationOptions } from '../../../../shell'
import type { SessionPlan } from '../../../lib/apps/divuved/lengths'
import { messageOf } from '../../../lib/base/errors'

const KIND_NOUNS = { focus: 'Focus', meditate: 'Meditation' }

type Notice = Pick<Notification, 'show' | 'close' | 'on'>

export interface TrayNoticesNeeds {
  Notification: { isSupported(): boolean; new (options: NotificationOptions): Notice }
  open(): void
  warn(...words: string[]): void
}

export function createTrayNotices({ Notification, open, warn }: TrayNoticesNeeds) {
  const shown = new Set<Notice>()

  return {
    started({ kind, minutes, plannedEndAt }: SessionPlan & { plannedEndAt: number }): void {
      const time = new Date(plannedEndAt).toLocaleTimeString('en-US', { hour: 'numeric', minute: '2-digit' })
      show({
        title: `${KIND_NOUNS[kind]} · ${minutes} min`,
        body: `Ends at ${time}. Stay with it.`,
        silent: true,
      })
    },

    done: ({ kind, minutes }: SessionPlan, minutesToday: number, again: () => unknown): void =>
      show(
        { title: `${KIND_NOUNS[kind]} ${minutes} done`, body: `${minutesToday} min today. Nice.` },
        { text: 'Again', press: again },
      ),

    stillPaused: (resume: () => unknown): void =>
      show(
        { title: 'Still paused', body: 'Resume within 5 minutes or this session ends.' },
        { text: 'Resume', press: resume },
      ),

    closeAll(): void {
      for (const notice of shown) notice.close()
    },
  }

  function show(options: NotificationOptions, button?: { text: string; press(): unknown }): void {
    const failed = (why: unknown) => warn('[99] notification unavailable:', messageOf(why))
    try {
      if (!Notification.isSupported()) return
      const notice = new Notification({
        ...options,
        actions: button && [{ type: 'button', text: button.text }],
      })
      notice.on('click', open)
      notice.on('action', () => button?.press())
      notice.on('close', () => shown.delete(notice))
      notice.on('failed', (_event, why) => {
        shown.delete(notice)
        failed(why)
      })
      shown.add(notice)
      notice.show()
    } catch (error) {
      failed(error)
    }
  }
}
