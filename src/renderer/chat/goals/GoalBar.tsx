import { useState } from 'react'
import { useStore } from 'zustand'
import { messageOf } from '../../../lib/base/errors'
import { useMemberName } from '../../teamHub/state/useMemberName'
import { Button } from '../../ui'
import {
  useChatState,
  useChats,
  useIsPursuing,
  useIsReadOnly,
  useIsRunning,
  useMessages,
  useRunStart,
} from '../model'
import { goalProviderOf } from '../model/goalCommand'
import '../screen/chatBar.css'
import { CodexGoalBar } from './CodexGoalBar'
import { CodexGoalDrawer } from './CodexGoalDrawer'
import { currentGoal } from './chatGoal'
import './goals.css'
import { SetGoalBar } from './SetGoalBar'

interface ChatInProject {
  projectId: string
  threadId: string
}

/** Above the composer: the chat's goal or, where its engine knows goals, the way to one. */
export const GoalBar = (chat: ChatInProject) => <GoalOfChat key={chat.threadId} {...chat} />

function GoalOfChat({ projectId, threadId }: ChatInProject) {
  const chats = useChats()
  const messages = useMessages(threadId) ?? []
  const running = useIsRunning(threadId)
  const isPursuing = useIsPursuing(threadId)
  const runStartedAt = useRunStart(threadId)
  const isReadOnly = useIsReadOnly(threadId)
  const backend = useChatState(state => state.backendByThread[threadId])
  const { teamMember, linkedTasks } = useChatState(state => state.contextByThread[threadId]) ?? {}
  const memberName = useMemberName(projectId, teamMember)
  const reported = useStore(chats.replies, replies => replies[threadId]?.codexGoal)
  const [isEditing, setEditing] = useState(false)
  const [failure, setFailure] = useState('')
  const goal = reported ?? currentGoal(messages, running || isPursuing)
  const offersGoal =
    !goal && !isPursuing && !isReadOnly && messages.length > 0 && backend && goalProviderOf(backend)

  function give(objective: string, status?: string): void {
    setEditing(false)
    setFailure('')
    chats.runGoalCommand(threadId, objective, status).catch(error => setFailure(messageOf(error)))
    // A goal that is replaced isn't pursued to the end of its turn first.
    if (running && status && status !== 'complete') void chats.steerQueuedFollowUps(threadId)
  }

  return (
    <>
      {failure && <p role="alert">{failure}</p>}
      {offersGoal && <SetGoalBar memberName={memberName} linkedTask={linkedTasks?.[0]} onSubmit={give} />}
      {(goal || isPursuing) && (
        <div className="chat-goal">
          {goal ? (
            <CodexGoalBar
              {...{ goal, runStartedAt }}
              running={running || isPursuing}
              onOpen={() => setEditing(true)}
            />
          ) : (
            <p className="chat-bar">The engine goes on by itself.</p>
          )}
          {isPursuing && !isReadOnly && (
            <Button size="small" title="Stop pursuing the goal" onClick={() => chats.stopThread(threadId)}>
              Stop
            </Button>
          )}
        </div>
      )}
      {goal && isEditing && (
        <CodexGoalDrawer
          {...{ goal, running, runStartedAt }}
          memberName={memberName}
          onClose={() => setEditing(false)}
          onSubmit={objective => give(objective, goal.status)}
          // As a first goal, it waits behind the running turn and replaces nothing.
          onQueueNext={give}
        />
      )}
    </>
  )
}
