import { useState } from 'react'
import { useStore } from 'zustand'
import { messageOf } from '../../../lib/base/errors'
import type { Project, ThreadSummary } from '../../../types'
import { useChatThreadStatus } from '../../chat/helpers'
import { useChatState } from '../../chat/model'
import { ProjectList } from '../../projects/ProjectList'
import { Slot, useStableCallback } from '../../ui'
import { usePlace, useWorkbench } from '../workbench/useWorkbench'
import { Removal } from './Removal'
import './sidebar.css'

/** The way to everything that isn't on the screen. `onArrive` hears that it has led somewhere. */
export function Sidebar({ onArrive }: { onArrive: () => void }) {
  const { projects, chats, navigation, listActions, slots } = useWorkbench()
  const { list = [], isAdding } = useStore(projects.state)
  const threadsByProject = useChatState(state => state.threadsByProject)
  const runningThreads = useChatState(state => state.runningThreads)
  const projectId = usePlace(place => place.projectId)
  const threadId = usePlace(place => place.threadId)
  const { byThread } = useChatThreadStatus({ activeThreadId: threadId, runningThreads, threadsByProject })
  const [removing, setRemoving] = useState<Project | ThreadSummary>()
  const [trouble, setTrouble] = useState('')

  const attempt = useStableCallback((work: Promise<unknown>) => {
    setTrouble('')
    work.catch(error => setTrouble(messageOf(error)))
  })

  return (
    <>
      <ProjectList
        projects={list}
        chats={threadsByProject}
        statuses={byThread}
        activeProjectId={projectId}
        activeThreadId={threadId}
        isAdding={isAdding}
        onAdd={() => attempt(listActions.addFolder().then(isAdded => isAdded && onArrive()))}
        onExpand={useStableCallback(id => attempt(chats.loadThreads(id)))}
        onNewChat={useStableCallback(id => {
          chats.newChat(id)
          onArrive()
        })}
        onShowFolder={projects.showFolder}
        onRemove={setRemoving}
        onOpenChat={useStableCallback(({ projectId, id }) => {
          navigation.go({ mainView: 'chat', projectId, threadId: id })
          onArrive()
        })}
        onArchiveChat={useStableCallback((chat, isArchived) =>
          attempt(listActions.archiveChat(chat, isArchived)),
        )}
        onRemoveChat={setRemoving}
      />
      {trouble && (
        <p className="frame-sidebar-trouble" role="alert">
          {trouble}
        </p>
      )}
      <Slot items={slots.sidebarItems} />
      <Removal
        of={removing}
        onCancel={() => setRemoving(undefined)}
        onConfirm={gone => {
          setRemoving(undefined)
          attempt('title' in gone ? listActions.deleteChat(gone) : listActions.removeProject(gone))
        }}
      />
    </>
  )
}
