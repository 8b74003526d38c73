/** One member up close: where they stand, and their desk, in which their runs show as they go. */
import { X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { sortTeamHubMemberThreadsForOpen } from '../../../lib/teamHub/memberThreadOrder'
import type { TeamHubSimRow } from '../../../lib/teamHub/model'
import { joinParts } from '../../../lib/teamHub/model/shared/text'
import { ChatComposer } from '../../chat/composer'
import { deskThreadsOf } from '../../chat/desks'
import { useChatState } from '../../chat/model'
import '../../chat/screen/chatScreen.css'
import '../../chat/screen/splitChatPane.css'
import { ThreadView } from '../../chat/thread/ThreadView'
import { useDocumentsInChat } from '../../docs'
import { useWorkbench } from '../../frame'
import { Button, EmptyState, IconButton } from '../../ui'
import { timeAgo } from '../../ui/timeAgo'
import { Fold } from '../board/marks'
import { Portrait } from '../board/Portrait'
import { memberLoopStateChip, proofText, roleOf } from '../board/rowWords'
import { plainMemberRoomText } from '../board/workLines'
import { isAwake } from '../controls/boardControls'
import { parseActorId } from '../state/actorId'
import { memberActionsOf } from '../state/memberActions'
import { memberRunsOf } from '../state/memberRuns'
import type { Hub } from '../useHub'
import './memberWorkbench.css'

interface MemberWorkbenchProps {
  hub: Hub
  row: TeamHubSimRow
  /** The person has just opened it. */
  comesIntoView: boolean
  onWake(): void
  onClose(): void
}

export function MemberWorkbench({ hub, row, comesIntoView, onWake, onClose }: MemberWorkbenchProps) {
  const workbench = useWorkbench()
  const { actorId, member } = row
  const { projectId, slug } = parseActorId(actorId)
  const projectPath = hub.project.path ?? ''
  const root = useRef<HTMLElement>(null)
  /** Null when the desk can't be read. */
  const [deskId, setDeskId] = useState<string | null>()
  const documents = useDocumentsInChat(projectPath)
  const threads = useChatState(chats => chats.threadsByProject[projectId])
  const isStarting = useStore(memberRunsOf(workbench).state, runs => runs.starting.has(actorId))
  const awake = useStore(memberRunsOf(workbench).state, runs => isAwake(row, runs.awake))
  const activity = useStore(memberRunsOf(workbench).state, runs => runs.activity[actorId])

  useEffect(() => {
    if (comesIntoView) root.current?.scrollIntoView({ block: 'nearest' })
  }, [comesIntoView])
  useEffect(() => {
    void deskThreadsOf(workbench)
      .openMemberDeskThread(projectId, slug, { title: member })
      .then(id => setDeskId(id ?? null))
  }, [workbench, projectId, slug, member])

  const loop = hub.model.actors.find(({ id }) => id === actorId)?.loopStatus
  const chip = memberLoopStateChip(loop?.state)
  const [best] = sortTeamHubMemberThreadsForOpen(threads ?? [], slug, deskId ?? undefined)
  const show = (threadId?: string | null) =>
    threadId && workbench.navigation.go({ mainView: 'chat', threadId })
  const facts = {
    Mission: row.mission,
    Goal: row.currentGoal || row.goal,
    Now: row.now,
    Proof: proofText(row),
    Wake: row.wake,
  }

  return (
    <section
      ref={root}
      className="team-hub-workbench"
      aria-label={`${member}'s workbench`}
      data-team-hub-member-workbench={actorId}
    >
      <header>
        <Portrait actorId={actorId} />
        <div className="team-hub-stack">
          <h2>{member}</h2>
          <small>{joinParts([roleOf(row), row.engine])}</small>
        </div>
        <Button look="quiet" size="small" disabled={!deskId} onClick={() => show(deskId)}>
          Full screen
        </Button>
        <IconButton label="Close workbench" icon={<X />} size="small" onClick={onClose} />
      </header>
      <Fold title="Member workbench" note={<span data-tone={chip.tone}>Loop: {chip.label}</span>} open>
        <dl className="team-hub-facts">
          {Object.entries(facts).map(
            ([label, value]) =>
              value && (
                <div key={label}>
                  <dt>{label}</dt>
                  <dd title={value}>{plainMemberRoomText(value)}</dd>
                </div>
              ),
          )}
          {activity?.slice(0, 2).map(({ at, status, text }) => (
            <div key={at + text}>
              <dt>{status}</dt>
              <dd title={text}>
                {plainMemberRoomText(text)} <small>{timeAgo(at)}</small>
              </dd>
            </div>
          ))}
        </dl>
        <div className="team-hub-buttons">
          {row.source === 'local' && !awake && (
            <Button size="small" onClick={onWake}>
              Wake up
            </Button>
          )}
          {row.source === 'local' && (
            <Button
              size="small"
              busy={isStarting}
              onClick={() => memberActionsOf(workbench).runMemberTick(actorId)}
            >
              {isStarting ? 'Running one job' : 'Run one job'}
            </Button>
          )}
          <Button size="small" title={best?.title} onClick={() => show(best?.id ?? deskId)}>
            Open chat
          </Button>
          <Button size="small" onClick={() => deskThreadsOf(workbench).openMemberChatTab(projectId, slug)}>
            New thread
          </Button>
        </div>
      </Fold>
      <div className="chat-split" data-team-hub-member-desk-chat={actorId} data-drop-area="">
        {deskId === null && (
          <EmptyState isFailure title="Could not read this chat">
            Close the workbench and open it again.
          </EmptyState>
        )}
        {deskId && (
          <>
            <ThreadView
              pane="split"
              projectId={projectId}
              threadId={deskId}
              greeting={<EmptyState title={`Nothing from ${member} yet`} />}
              {...documents}
            />
            <div className="chat-foot">
              <ChatComposer projectId={projectId} threadId={deskId} projectPath={projectPath} />
            </div>
          </>
        )}
      </div>
      <small>Wake streams live steps here.</small>
    </section>
  )
}
