import { Bell } from 'lucide-react'
import { useState } from 'react'
import { useStore } from 'zustand'
import { useWorkbench } from '../frame'
import { IconButton, lazyView, Popover } from '../ui'
import { noticesOf } from './notices'
import './notifications.css'

const NoticeList = lazyView(async () => (await import('./NoticeList')).NoticeList)

const MOST_COUNTED = 9

export function NoticesButton() {
  const count = useStore(noticesOf(useWorkbench()).state, ({ rows }) => rows?.length ?? 0)
  const [isOpen, setOpen] = useState(false)
  const bell = (
    <>
      <Bell />
      {count > 0 && (
        <span className="notifications-count">{count > MOST_COUNTED ? `${MOST_COUNTED}+` : count}</span>
      )}
    </>
  )
  return (
    <Popover
      label="Notifications"
      className="notifications"
      align="end"
      open={isOpen}
      onOpenChange={setOpen}
      trigger={
        <IconButton
          label={count > 0 ? `Notifications, ${count} unread` : 'Notifications'}
          className="notifications-button"
          icon={bell}
          tooltipSide="bottom"
        />
      }
    >
      <NoticeList onLeave={() => setOpen(false)} />
    </Popover>
  )
}
