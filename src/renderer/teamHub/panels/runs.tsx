/** Runs, the goals that they serve, and what the loop will do about those. */
import { localFormat } from '../../../lib/base/text/localFormat'
import {
  goalCopyForCommand,
  loopStageLabel,
  type TeamHubGoalPacket,
  type TeamHubLoopExecution,
  type TeamHubRun,
} from '../../../lib/teamHub/model'
import { joinParts } from '../../../lib/teamHub/model/shared/text'
import { Button } from '../../ui'
import { Dot, Elapsed, Section, ToneChip } from '../board/marks'
import { runActionOf } from './runAction'

interface RunProps {
  run: TeamHubRun
  onOpen(): void
  /** Also for a run that is queued, and a mission that is awake. */
  onStop(): void
}

export const HubRunRow = ({ run, onOpen, onStop }: RunProps) => (
  <div className="team-hub-with-action">
    <button type="button" className="team-hub-item" onClick={onOpen}>
      <Dot tone={run.state === 'running' ? 'success' : 'dim'} />
      <span className="team-hub-stack">
        <span>{run.title}</span>
        <small title={run.quickLine}>
          {run.actorLabel} · {loopStageLabel(run.loopStage)}
          {run.state === 'running' && <Elapsed since={run.startedAt} />} · {run.quickLine}
        </small>
      </span>
    </button>
    <RunActionButton label={run.state === 'queued' ? 'Cancel' : 'Stop'} runId={run.id} onClick={onStop} />
  </div>
)

interface RunCardProps extends RunProps {
  compact?: boolean
  isActiveMission: boolean
  onRunMission(): void
  onClear(): void
}

export function RunCard({
  run,
  compact,
  isActiveMission,
  onOpen,
  onStop,
  onRunMission,
  onClear,
}: RunCardProps) {
  const label = runActionOf(run, isActiveMission)
  const presses = {
    Sleep: onStop,
    Stop: onStop,
    Cancel: onStop,
    Wake: onRunMission,
    Review: onOpen,
    Clear: onClear,
    Open: onOpen,
  }
  return (
    <div className="team-hub-with-action">
      <button type="button" className="team-hub-item" onClick={onOpen}>
        <Dot
          tone={run.attention === 'needs_judgment' ? 'warning' : run.state === 'running' ? 'accent' : 'dim'}
        />
        <span className="team-hub-stack">
          <span>{run.title}</span>
          {!compact && (
            <small>
              {joinParts([run.backendLabel, loopStageLabel(run.loopStage), run.coordination.line])}
            </small>
          )}
          <small>{run.validation.detail}</small>
        </span>
      </button>
      <RunActionButton label={label} runId={run.id} onClick={presses[label]} />
    </div>
  )
}

const RunActionButton = ({ label, runId, onClick }: { label: string; runId: string; onClick(): void }) => (
  <Button
    size="small"
    look={label === 'Wake' || label === 'Review' ? 'plain' : 'quiet'}
    onClick={onClick}
    {...(['Sleep', 'Stop', 'Cancel', 'Wake'].includes(label) && {
      'data-team-hub-run-action': label.toLowerCase(),
      'data-team-hub-run-id': runId,
    })}
  >
    {label}
  </Button>
)

export function GoalPacketCard({
  packet,
  owner,
  onOpen,
}: {
  packet: TeamHubGoalPacket
  owner: string
  onOpen(): void
}) {
  const needsJudgment = packet.attention === 'needs_judgment'
  return (
    <button
      type="button"
      className="team-hub-item"
      data-tint={needsJudgment ? 'accent' : undefined}
      onClick={onOpen}
    >
      <span className="team-hub-stack">
        <span>{goalCopyForCommand(packet.goalLine)}</span>
        <small>
          {owner} · {packet.decisionLine}
        </small>
        <small>
          {joinParts([
            packet.lineup.actorCount > 1 && packet.lineup.label,
            packet.coordination.line,
            packet.riskLine,
          ])}
        </small>
      </span>
      <ToneChip label={loopStageLabel(packet.loopStage)} tone={needsJudgment ? 'warm' : 'quiet'} />
    </button>
  )
}

/** The model's lines hold times as the files have them. */
const ISO_TIME = /\d{4}-\d\d-\d\dT[\d:.]+Z/g
const timeFormat = localFormat({ month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' })
const timeHere = (iso: string) => timeFormat(Date.parse(iso))

/** Resting goals may be woken. */
const isStartable = (state: TeamHubLoopExecution['state']) => state === 'run_now' || state === 'resting'

interface ScheduledWorkProps {
  executions: readonly TeamHubLoopExecution[]
  ownerOf(actorId: string): string
  onRun(execution: Pick<TeamHubLoopExecution, 'commandText' | 'goalLine' | 'ownerActorId'>): void
  onOpen(runIds: string[]): void
}

export function ScheduledWork({ executions, ownerOf, onRun, onOpen }: ScheduledWorkProps) {
  if (executions.length === 0) return null
  return (
    <Section
      title="Scheduled work"
      note={`${executions.length} scheduled runs`}
      data-team-hub-loop-runner="true"
    >
      {executions.map(
        ({ id, state, label, goalLine, ownerActorId, nextCheckLine, guardrailLine, commandText, runIds }) => (
          <div key={id} className="team-hub-with-action" data-team-hub-loop-execution={state}>
            <button type="button" className="team-hub-item" onClick={() => onOpen(runIds)}>
              <span className="team-hub-stack">
                <span>{goalCopyForCommand(goalLine)}</span>
                <small>
                  {ownerOf(ownerActorId)} · {nextCheckLine.replace(ISO_TIME, timeHere)}
                </small>
                <small>{guardrailLine}</small>
              </span>
              <ToneChip
                label={label}
                tone={
                  state === 'run_now'
                    ? 'live'
                    : state === 'paused' || state === 'retry_limited'
                      ? 'warm'
                      : 'quiet'
                }
              />
            </button>
            <Button
              size="small"
              disabled={!isStartable(state)}
              onClick={() => onRun({ commandText, goalLine, ownerActorId })}
            >
              {isStartable(state) ? 'Run once' : label}
            </Button>
          </div>
        ),
      )}
    </Section>
  )
}
