/** Why the application doesn't start, where it can open no window to say so. */

/** For the notice to reach the system. */
const LEAVE_AFTER_MS = 2000

export interface SystemNoticeNeeds {
  Notification: new (notice: { title: string; body: string }) => { show(): void }
  exit: (code: number) => void
}

/** The system tells the person, and the process ends. */
export function leaveWithNotice(body: string, { Notification, exit }: SystemNoticeNeeds): void {
  const notice = { title: 'Nuvro could not start.', body }
  console.error(notice.title, notice.body)
  new Notification(notice).show()
  setTimeout(exit, LEAVE_AFTER_MS, 1)
}
