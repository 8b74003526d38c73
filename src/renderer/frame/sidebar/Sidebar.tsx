import { Plus, SquarePen } from 'lucide-react'
import { memo } from 'react'
import { useStore } from 'zustand'
import type { Project } from '../../../types'
import { stopChatsOf } from '../../chat/stopChats'
import { Button, IconButton, Slot } from '../../ui'
import { isOffered, offeredViews } from '../launchers/offeredViews'
import { shortcut } from '../navigation/shortcutNames'
import { usePlace, useWorkbench } from '../workbench/useWorkbench'
import type { Workbench } from '../workbench/workbench'
import { ProjectTree } from './ProjectTree'
import { Removal } from './Removal'
import { SidebarMenus } from './SidebarMenus'
import { SidebarModeSwitch } from './SidebarModeSwitch'
import { SidebarNavRow } from './SidebarNavRow'
import './sidebar.css'
import './sidebarRows.css'
import { sidebarTreeOf } from './sidebarTree'

/** The way to everything that isn't on the screen. */
export const Sidebar = memo(function Sidebar() {
  const workbench = useWorkbench()
  const { chats, dialogs, listActions, navigation, slots, tabs } = workbench
  const tree = sidebarTreeOf(workbench)
  const removing = useStore(tree.state, state => state.removing)
  const trouble = useStore(tree.state, state => state.trouble)
  const archivedIn = useStore(tree.state, state => state.archivedIn)
  const projectId = usePlace(place => place.projectId)
  const mainView = usePlace(place => place.mainView)
  const endQuestion = () => tree.state.setState({ removing: undefined })
  const mode = useStore(tree.state, state => state.mode)
  const hasRoster = isOffered(slots, 'teamChat')
  const showsRoster = hasRoster && mode === 'roster'

  /** Back to the project's last tab. */
  function showChats(): void {
    const tab = tabs.state
      .getState()
      .list.findLast(tab => tab.projectId === projectId && tab.kind !== 'team-chat')
    if (tab) tabs.activate(tab)
    else chats.newChat(projectId)
    tree.state.setState({ mode: 'chats' })
  }
  return (
    <nav className="frame-sidebar" aria-label="Projects and chats">
      {hasRoster && (
        <SidebarModeSwitch
          mode={mode}
          onShowRoster={() => navigation.go({ mainView: 'teamChat' })}
          onShowChats={showChats}
        />
      )}
      <div className="frame-sidebar-nav">
        {!showsRoster && (
          <SidebarNavRow
            icon={<SquarePen />}
            label="New chat"
            navKey="new-chat"
            shortcut={shortcut('T')}
            onClick={() => chats.newChat(projectId)}
          />
        )}
        {offeredViews(slots).map(
          ({ view, label, Icon, navKey }) =>
            navKey && (
              <SidebarNavRow
                key={view}
                icon={<Icon />}
                label={label}
                navKey={navKey}
                active={view === mainView}
                onClick={() => navigation.go({ mainView: view })}
              />
            ),
        )}
        <Slot items={slots.sidebarNav} />
      </div>
      {showsRoster ? (
        <Slot items={slots.sidebarRoster} />
      ) : (
        <>
          <header>
            Projects
            <IconButton
              label="Add project"
              icon={<Plus />}
              size="small"
              onClick={() => dialogs.open('projectPicker')}
            />
          </header>
          <ProjectTree />
        </>
      )}
      {trouble && (
        <p className="frame-sidebar-trouble" role="alert">
          {trouble}
        </p>
      )}
      <div role="status">
        {archivedIn && (
          <p className="frame-sidebar-news">
            Chat archived.
            <Button size="small" look="quiet" onClick={() => tree.toggleArchived(archivedIn)}>
              Show archived chats
            </Button>
          </p>
        )}
      </div>
      <footer>
        <Slot items={slots.sidebarItems} />
      </footer>
      <SidebarMenus />
      <Removal
        of={removing}
        onCancel={endQuestion}
        onConfirm={gone => {
          endQuestion()
          tree.attempt(
            'title' in gone
              ? listActions.deleteChat(gone)
              : stopWaitingChats(workbench, gone).then(() => listActions.removeProject(gone)),
          )
        }}
      />
    </nav>
  )
})

/** A reply that ends sends what waits for its end. */
async function stopWaitingChats(workbench: Workbench, { id }: Project): Promise<void> {
  const { chats } = workbench
  // The list may never have shown the project's chats.
  await chats.loadThreads(id).catch(() => {})
  const { threadsByProject, queuedByThread } = chats.state.getState()
  const waiting = threadsByProject[id]?.filter(chat => queuedByThread[chat.id]) ?? []
  stopChatsOf(workbench)(waiting.map(chat => chat.id))
}
