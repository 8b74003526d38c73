import { Maximize2, X } from 'lucide-react'
import { useStore } from 'zustand'
import { useChatTitle, usePlace, useWorkbench } from '../../frame'
import { IconButton, Slot } from '../../ui'
import { ChatComposer } from '../composer'
import { useListed } from '../model'
import { ThreadView } from '../thread/ThreadView'
import { useChatLinks } from './useChatLinks'
import './splitChatPane.css'

/** A second chat beside the main view. */
export default function SplitChatPane({ onClose }: { onClose: () => void }) {
  const { listActions, projects, slots } = useWorkbench()
  const { projectId, threadId } = usePlace(place => place.splitChat) ?? { projectId: '', threadId: '' }
  const path = useStore(projects.state, ({ list }) => list?.find(({ id }) => id === projectId)?.path ?? '')
  const links = useChatLinks(path)
  useListed(projectId)
  const title = useChatTitle(projectId, threadId)
  return (
    <div className="chat-split" data-drop-area="">
      <header>
        <h2>{title || 'Chat'}</h2>
        <IconButton
          label="Open as a tab"
          icon={<Maximize2 />}
          size="small"
          onClick={() => {
            onClose()
            listActions.openChat(projectId, threadId)
          }}
        />
        <IconButton label="Close split chat" icon={<X />} size="small" onClick={onClose} />
      </header>
      <ThreadView pane="split" projectId={projectId} threadId={threadId} {...links} />
      <div className="chat-foot">
        <Slot items={slots.aboveComposer} projectId={projectId} threadId={threadId} />
        <ChatComposer projectId={projectId} threadId={threadId} projectPath={path} />
      </div>
    </div>
  )
}
