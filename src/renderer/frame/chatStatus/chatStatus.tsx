/** What each chat is up to, for the sidebar and the tabs alike. */
import { createContext, type ReactNode, useContext } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { type ThreadStatus, useChatThreadStatus } from '../../chat/helpers'
import { useChatState } from '../../chat/model'
import { Spinner } from '../../ui'
import { chatsInSight } from '../navigation/navigation'
import { usePlace } from '../workbench/useWorkbench'
import './chatStatus.css'

const WORDS: Record<ThreadStatus, string> = {
  running: 'Working',
  needs_you: 'Waits for you',
  failed: 'Stopped with an error',
  finished: 'New answer',
}

const Statuses = createContext<Readonly<Record<string, ThreadStatus>>>({})

/** By thread id. */
export const useChatStatuses = () => useContext(Statuses)

export function ChatStatusProvider({ children }: { children: ReactNode }) {
  const threadsByProject = useChatState(state => state.threadsByProject)
  const runningThreads = useChatState(state => state.runningThreads)
  const inSight = usePlace(useShallow(chatsInSight))
  const statuses = useChatThreadStatus({ inSight, runningThreads, threadsByProject })
  return <Statuses value={statuses}>{children}</Statuses>
}

/** Each status has a shape of its own, not only a colour. */
export const ChatStatusMark = ({ status }: { status: ThreadStatus | undefined }) =>
  status && (
    <span
      className="frame-chat-status"
      data-status={status}
      role="img"
      aria-label={WORDS[status]}
      title={WORDS[status]}
    >
      {status === 'running' && <Spinner />}
    </span>
  )
