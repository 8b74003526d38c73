/** What is folded away below the members: the channel, then goals and runs, then every room in full and the loop's machinery. */
import { useState } from 'react'
import { useStore } from 'zustand'
import { isLeftOverRun, type TeamHubRun } from '../../../lib/teamHub/model'
import { isActive } from '../../../lib/teamHub/model/runs/runFacts'
import { useChatState } from '../../chat/model'
import { useWorkbench } from '../../frame'
import { Button } from '../../ui'
import { Fold, Section } from '../board/marks'
import type { BoardControls } from '../controls/boardControls'
import { archiveOrchestratorRun, readArchivedOrchestratorRuns } from '../state/archivedRuns'
import { actorLabel } from '../state/hubModel'
import { memberRunsOf } from '../state/memberRuns'
import { runActionsOf } from '../state/runActions'
import { taskCaptureOf } from '../state/taskCapture'
import type { Hub } from '../useHub'
import { ChannelFeed, memberActivityItems, RoomActivity } from './activity'
import { HubMemberCard } from './HubMemberCard'
import { GoalPacketCard, RunCard } from './runs'
import { SystemDisclosure } from './SystemDisclosure'

/** The most urgent rows of each list. The board has all. */
const LISTED = 20

interface BackstageProps {
  hub: Hub
  controls: BoardControls
  onOpenMember(actorId: string): void
}

export function Backstage({ hub, controls, onOpenMember }: BackstageProps) {
  const workbench = useWorkbench()
  const { project, model, rows, openRuns } = hub
  const { activeMissions, stopRun, runMission } = runActionsOf(workbench)
  const missions = useStore(activeMissions)
  const awake = useStore(memberRunsOf(workbench).state, runs => runs.awake)
  const { openTodayLog: _, ...wakeOptions } = useStore(controls.state, state => state.wakeChoice.options)
  const threads = useChatState(chats => chats.threadsByProject[project.id])
  const [cleared, setCleared] = useState(() => readArchivedOrchestratorRuns()[project.id] ?? [])
  // With a hundred members the long lists are most of the page, so they are drawn when opened.
  const [isOpen, setOpen] = useState(false)

  const items = memberActivityItems(hub, threads ?? [], awake)
  const rowOf = (actorId: string) => rows.find(row => row.actorId === actorId)!
  const runs = model.runs.filter(run => !cleared.includes(run.id) && !isLeftOverRun(run))
  const validated = runs.filter(run => run.state === 'passed')
  const open = runs.filter(run => run.state !== 'passed')
  const goals = model.goalPackets.filter(packet => packet.loopStage !== 'done')

  const runCard = (run: TeamHubRun) => (
    <RunCard
      key={run.id}
      run={run}
      compact={run.state === 'passed'}
      isActiveMission={run.id in missions}
      onOpen={() => openRuns([run.id])}
      onStop={() => stopRun(run)}
      onRunMission={() => runMission(run, wakeOptions)}
      onClear={() => setCleared(archiveOrchestratorRun(project.id, run.id))}
    />
  )

  return (
    <>
      <ChannelFeed items={items} onOpenMember={onOpenMember} />
      <Fold
        title="More"
        note="Goals, runs and the loop"
        data-team-hub-more="true"
        onToggle={({ currentTarget }) => setOpen(currentTarget.open)}
      >
        {isOpen && goals.length > 0 && (
          <Section title="Goals" note={shownOf(goals)}>
            {goals.slice(0, LISTED).map(packet => (
              <div key={packet.id} className="team-hub-with-action">
                <GoalPacketCard
                  packet={packet}
                  owner={actorLabel(model, packet.ownerActorId)}
                  onOpen={() => openRuns(packet.runIds)}
                />
                {packet.delegationPlan.tasks.map(task => (
                  <Button
                    key={task.id}
                    size="small"
                    title={task.reasonLine}
                    onClick={() => taskCaptureOf(workbench).delegateTaskFromHub(task)}
                  >
                    {packet.delegationPlan.actionLabel}
                  </Button>
                ))}
              </div>
            ))}
          </Section>
        )}
        {isOpen && open.length > 0 && (
          <Section title="Runs" note={shownOf(open)}>
            {open.slice(0, LISTED).map(runCard)}
          </Section>
        )}
        <Fold title="Validated work" note={shownOf(validated)} data-team-hub-validated-work="true">
          {isOpen && validated.slice(0, LISTED).map(runCard)}
          {validated.length === 0 && <small>Work that has passed its check shows here.</small>}
        </Fold>
        <Fold title="Backstage" data-team-hub-backstage="true">
          <SystemDisclosure hub={hub} />
          {isOpen && (
            <>
              <RoomActivity
                items={items}
                wakeLabel={wakeOptions.label}
                onOpenMember={onOpenMember}
                onWakeMember={actorId => controls.startMemberFromBoard(rowOf(actorId), false)}
                onStopWork={actorId => controls.stopWorkFromBoard(rowOf(actorId))}
              />
              <div className="team-hub-tiles">
                {model.rooms.map(room => {
                  const going = model.runs.find(run => run.actorId === room.actorId && isActive(run))
                  const opensRuns = room.kind !== 'member' && room.runIds.length > 0
                  return (
                    <HubMemberCard
                      key={room.id}
                      room={room}
                      packet={model.goalPackets.find(packet => packet.ownerActorId === room.actorId)}
                      onOpen={() => (opensRuns ? openRuns(room.runIds) : onOpenMember(room.actorId))}
                      onPause={going && (() => stopRun(going))}
                    />
                  )
                })}
              </div>
            </>
          )}
        </Fold>
      </Fold>
    </>
  )
}

const shownOf = ({ length }: unknown[]) => (length > LISTED ? `${LISTED} of ${length}` : length)
