import type { FormEvent } from 'react'
import { useStore } from 'zustand'
import { taskDisplayRef, taskDisplayTitle } from '../../lib/tasks/taskDisplay'
import { teamInputRouteLabel } from '../../lib/teamHub/commander/routeLabel'
import { parseSleepCommand } from '../../lib/teamHub/commands/gmRouting'
import { goalCopyForCommand, type TeamHubSimRow } from '../../lib/teamHub/model'
import { useWorkbench } from '../frame'
import { Button } from '../ui'
import { Fold } from './board/marks'
import './commandBox.css'
import {
  buildCommanderSupervisorQueueRun,
  CommanderTranscript,
  commanderOf,
  useCommanderSupervisor,
} from './commander'
import { parseActorId } from './state/actorId'
import { activeGoalPacket } from './state/hubModel'
import { isAuthority, isVerdict, packetMeantBy, taskCaptureOf, taskMeantBy } from './state/taskCapture'
import { teamPanelOf } from './state/teamPanel'
import type { Hub } from './useHub'

/**
 * One line for the Commander, for the selected member, or on the task at hand, and below it the last notice. If a
 * member is selected and the Commander's chat is open, the one opened last gets the line.
 */
export function CommandBox({ hub, selected }: { hub: Hub; selected?: TeamHubSimRow }) {
  const workbench = useWorkbench()
  const panel = teamPanelOf(workbench)
  const text = useStore(panel.state, state => state.commandText)
  const isBusy = useStore(panel.state, state => state.commandBusy)
  const notice = useStore(panel.state, state => state.commandNotice)
  const selection = {
    activeGoal: activeGoalPacket(hub.model)?.goalLine,
    activeMember: selected && parseActorId(selected.actorId).slug,
  }
  const showsCommander = useStore(panel.state, state => state.showsCommander)
  const projection = useStore(panel.state, state => state.taskProjectionByProject[hub.project.id])
  const tasks = projection?.tasks
  const watched = buildCommanderSupervisorQueueRun(hub.project.id, useCommanderSupervisor(hub.project))
  const member = showsCommander ? undefined : selected?.member
  const invitation = showsCommander ? 'Talk to Commander' : 'Drop a goal, a task or a decision'
  const commander = commanderOf(workbench)
  // The worker's question is shown below.
  const isAnswer = showsCommander && !isAuthority(text) && commander.isAnswer(text, hub.project, tasks)
  const judged = !isAnswer && isVerdict(text) ? packetMeantBy(text, hub.model, selected?.actorId) : undefined
  const judgedTask = taskMeantBy(judged, projection)
  const isControl =
    commander.isControl(text, hub.project) || parseSleepCommand(text, hub.team ?? []) !== undefined
  const isForCommander = isAnswer || isControl || !(member || judged || isAuthority(text))

  async function send(event: FormEvent): Promise<void> {
    event.preventDefault()
    // Clears the box for the next words at once, and puts back those that couldn't be saved.
    panel.setCommandText('')
    if (isForCommander) {
      panel.setShowsCommander(true)
      return commander.send(text, hub.project, selection)
    }
    const judgedTaskId = judged && (judgedTask?.id ?? '')
    const isSaved = await taskCaptureOf(workbench).captureTeamHubCommand(text, judgedTaskId)
    if (!isSaved) panel.setCommandText(`${text} ${panel.state.getState().commandText}`.trim())
  }

  return (
    <>
      <form className="team-hub-command" onSubmit={send}>
        <div>
          <input
            aria-label="Tell the team"
            placeholder={member ? `Tell ${member} what's next` : invitation}
            value={text}
            onChange={({ target }) => {
              panel.setCommandText(target.value)
              // Or it would hide the line that tells who gets the words.
              if (!isBusy) panel.setCommandNotice(null)
            }}
          />
          <Button type="submit" look="primary" disabled={!text.trim() || (isBusy && !isForCommander)}>
            Send
          </Button>
        </div>
        <p role="status">
          {judged
            ? `This applies to: ${judgedTask ? `${taskDisplayRef(judgedTask)}, ${taskDisplayTitle(judgedTask)}` : goalCopyForCommand(judged.goalLine)}`
            : notice || teamInputRouteLabel(text, selection)}
        </p>
      </form>
      <Fold
        title="Commander"
        note={
          watched ? (
            <span data-team-hub-orchestrator-queue="true">{`Orchestrator Queue · ${watched.detail} · ${watched.title}`}</span>
          ) : (
            'Its answers and reports'
          )
        }
        data-team-hub-commander-disclosure="true"
        open={showsCommander}
        onToggle={({ currentTarget }) => panel.setShowsCommander(currentTarget.open)}
      >
        {showsCommander && <CommanderTranscript projectId={hub.project.id} />}
      </Fold>
    </>
  )
}
