import { useStore } from 'zustand'
import { staysOnDevice, useChatState } from '../chat/model'
import '../chat/screen/chatBar.css'
import { useWorkbench } from '../frame'
import { HomePlayerCard } from '../members/homePlayer/HomePlayerCard'
import { readyLine } from '../members/homePlayer/homeTexts'
import { HeldMessageBar } from './HeldMessageBar'
import './homeBars.css'
import type { OwnedChat } from '../members/room/forOwnedChats'
import { heldMessagesOf } from './heldMessages'
import { useHomePlayerStatus } from './homeStatus'

/** Above a teammate's composer: what was held as private, and in a chat with the local model, how that stands. */
export function HomeBars({ projectId, threadId, teamMember }: OwnedChat) {
  const status = useHomePlayerStatus()
  const { held } = useStore(heldMessagesOf(useWorkbench()).state)
  const threads = useChatState(({ threadsByProject }) => threadsByProject[projectId])
  const isLocal = useChatState(state => staysOnDevice(state, threadId))
  // One whose chat was deleted, or never saved, waits in any chat with the same teammate.
  const heldHere = held.filter(
    message =>
      message.projectId === projectId &&
      message.teamMember === teamMember &&
      (message.threadId === threadId || !threads?.some(({ id }) => id === message.threadId)),
  )
  return (
    <>
      {heldHere.map(message => (
        <HeldMessageBar key={message.id} message={{ ...message, threadId }} />
      ))}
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
