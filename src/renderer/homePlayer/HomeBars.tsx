import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { HomePlayerStatus } from '../../types'
import { HOME_PLAYER } from '../chat/desks/deskThreads'
import { staysOnDevice, useChatState } from '../chat/model'
import { useWorkbench } from '../frame'
import { HomePlayerCard, useSnooze } from '../members/homePlayer/HomePlayerCard'
import { olnisReadyLine, readyLine } from '../members/homePlayer/homeTexts'
import type { OwnedChat } from '../members/room/forOwnedChats'
import { HeldMessageBar } from './HeldMessageBar'
import { type HeldMessage, heldMessagesOf } from './heldMessages'
import { useHomePlayerStatus } from './homeStatus'
import '../chat/screen/chatBar.css'
import './homeBars.css'

/** Above a teammate's composer: messages held as private, and in a chat with the local model, its state. */
export function HomeBars({ projectId, threadId, teamMember }: OwnedChat) {
  const status = useHomePlayerStatus()
  const { held, beingRead } = useStore(heldMessagesOf(useWorkbench()).state)
  const threads = useChatState(({ threadsByProject }) => threadsByProject[projectId])
  const isLocal = useChatState(state => staysOnDevice(state, threadId))
  // A message whose chat was deleted or never saved appears in any chat with the same teammate.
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
      {beingRead.map(message => message.threadId === threadId && <BeingRead key={message.id} {...message} />)}
      {isLocal && status && (
        <ModelBar status={status} projectId={projectId} isOlnis={teamMember === HOME_PLAYER} />
      )}
    </>
  )
}

interface ModelBarProps {
  status: HomePlayerStatus
  projectId: string
  isOlnis: boolean
}

function ModelBar({ status, projectId, isOlnis }: ModelBarProps) {
  const [isSnoozed, snooze] = useSnooze()
  const { state, stage, refresh } = status
  const isReady = state === 'ready'
  return (
    <>
      {(!isReady || stage || (refresh && !isSnoozed)) && (
        <div className="home-player-repair">
          <HomePlayerCard projectId={projectId} onNotNow={isReady ? snooze : undefined} />
        </div>
      )}
      {isReady && (
        <div className="chat-bar">
          <span className="chat-bar-chip" data-tone="success">
            On this Mac
          </span>
          <span className="chat-bar-words">{(isOlnis ? olnisReadyLine : readyLine)(status)}</span>
        </div>
      )}
    </>
  )
}

/** The message has left the composer but isn't in the chat yet. Most are checked before anybody notices. */
function BeingRead({ text }: HeldMessage) {
  const [isMissed, setMissed] = useState(false)
  useEffect(() => {
    const soon = setTimeout(setMissed, 500, true)
    return () => clearTimeout(soon)
  }, [])
  return (
    isMissed && (
      <div className="chat-bar" role="status">
        <span className="chat-bar-chip">Olni reads it first</span>
        <span className="chat-bar-words">{text}</span>
      </div>
    )
  )
}
