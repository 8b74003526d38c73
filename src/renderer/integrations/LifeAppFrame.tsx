import { MessageSquare } from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import { useStore } from 'zustand'
import { type AppDesk, DeskChatPanel, useAppDeskChats } from '../chat/desks'
import { APP_DESK_TITLES } from '../chat/desks/appDeskChats'
import { chordName } from '../frame/navigation/shortcutNames'
import { IconButton } from '../ui'
import './lifeAppFrame.css'

/** The inbox, the calendar or the CRM, with its chat beside it while that is open. */
export function LifeAppFrame({ desk, children }: { desk: AppDesk; children: ReactNode }) {
  const { panel } = useAppDeskChats()
  const isOpen = useStore(panel, state => state.isOpen)
  useEffect(() => {
    function toggle(event: KeyboardEvent) {
      const isChord = (event.metaKey || event.ctrlKey) && !event.shiftKey && !event.altKey
      if (!isChord || event.key !== 'i' || event.defaultPrevented) return
      if (document.querySelector('[aria-modal="true"]')) return
      event.preventDefault()
      panel.setState(({ isOpen }) => ({ isOpen: !isOpen }))
    }
    // On the document, to get this key before the window, which would open the files.
    document.addEventListener('keydown', toggle)
    return () => document.removeEventListener('keydown', toggle)
  }, [panel])

  return (
    <div className="integrations-life-app">
      {children}
      {isOpen && (
        <aside>
          <DeskChatPanel desk={desk} />
        </aside>
      )}
    </div>
  )
}

/** Shown at the end of the app's header. */
export function DeskChatToggle({ desk }: { desk: AppDesk }) {
  const { panel } = useAppDeskChats()
  const isOpen = useStore(panel, state => state.isOpen)
  return (
    <IconButton
      label={`${isOpen ? 'Hide' : 'Show'} ${APP_DESK_TITLES[desk]} chat (${chordName('Cmd+I')})`}
      icon={<MessageSquare />}
      pressed={isOpen}
      data-chrome-chat-toggle=""
      onClick={() => panel.setState({ isOpen: !isOpen })}
    />
  )
}
