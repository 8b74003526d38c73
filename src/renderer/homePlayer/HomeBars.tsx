import { useStore } from 'zustand'
import { useChatState } from '../chat/model'
import '../chat/screen/chatBar.css'
import { useWorkbench } from '../frame'
import { HomePlayerCard } from '../members/homePlayer/HomePlayerCard'
import { readyLine } from '../members/homePlayer/homeTexts'
import { HeldMessageBar } from './HeldMessageBar'
import './homeBars.css'
import { useHomePlayerStatus } from './homeStatus'
import { heldMessagesOf } from './privateCheck'

/** Above a teammate's composer: what was held as private, and in a chat with the local model, how that stands. */
export function HomeBars({ projectId, threadId }: { projectId: string; threadId: string }) {
  const status = useHomePlayerStatus()
  const { held } = useStore(heldMessagesOf(useWorkbench()))
  const isLocal = useChatState(({ backendByThread }) => backendByThread[threadId] === 'home')
  return (
    <>
      {held.map(
        message => message.threadId === threadId && <HeldMessageBar key={message.id} message={message} />,
      )}
      {isLocal &&
        status &&
        (status.state === 'ready' && !status.refresh ? (
          <div className="chat-bar">
            <span className="chat-bar-chip" data-tone="success">
              On this Mac
            </span>
            <span className="chat-bar-words">{readyLine(status)}</span>
          </div>
        ) : (
          <div className="home-player-repair">
            <HomePlayerCard projectId={projectId} />
          </div>
        ))}
    </>
  )
}
