import { withLocalTimes } from '../base/text/timeTexts'
import type { Notice } from './notice'

export interface SystemNotice {
  on(event: 'click' | 'close', listener: () => void): unknown
  show(): void
  close(): void
}

export interface SystemNotices {
  new (options: { title: string; body: string; silent: boolean }): SystemNotice
  isSupported(): boolean
}

export type Banners = ReturnType<typeof createSystemBanners>

/** The system's notifications outside our windows: at most one for each row. */
export function createSystemBanners(Notification: SystemNotices, onClick: (row: Notice) => void) {
  const open = new Map<string, SystemNotice>()

  function close(id: string): void {
    open.get(id)?.close()
    open.delete(id)
  }

  return {
    close,

    post(row: Notice): void {
      close(row.id)
      if (!Notification.isSupported()) return
      const banner = new Notification({ title: row.title, body: withLocalTimes(row.body), silent: false })
      banner.on('click', () => onClick(row))
      // A replaced banner's end is reported after the new one was added.
      banner.on('close', () => open.get(row.id) === banner && open.delete(row.id))
      open.set(row.id, banner)
      banner.show()
    },
  }
}
