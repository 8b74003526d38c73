import { type FormEvent, useState } from 'react'
import { useStore } from 'zustand'
import { teamInputRouteLabel } from '../../lib/teamHub/commander/routeLabel'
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
import { activeGoalPacket } from './state/hubModel'
import { isAuthority, isVerdict, packetMeantBy, taskCaptureOf } from './state/taskCapture'
import { teamPanelOf } from './state/teamPanel'
import type { Hub } from './useHub'

/** One line for the Commander, for the selected member, or on the task at hand. Below it, what the last action came to. */
export function CommandBox({ hub, selected }: { hub: Hub; selected?: TeamHubSimRow }) {
  const workbench = useWorkbench()
  const panel = teamPanelOf(workbench)
  const text = useStore(panel.state, state => state.commandText)
  const isBusy = useStore(panel.state, state => state.commandBusy)
  const notice = useStore(panel.state, state => state.commandNotice)
  const judged = isVerdict(text) && packetMeantBy(text, hub.model, selected?.actorId)
  const selection = { activeGoal: activeGoalPacket(hub.model)?.goalLine, activeMember: selected?.member }
  const [showsCommander, setShowsCommander] = useState(false)
  const watched = buildCommanderSupervisorQueueRun(hub.project.id, useCommanderSupervisor(hub.project))

  async function send(event: FormEvent): Promise<void> {
    event.preventDefault()
    const commander = commanderOf(workbench)
    if (commander.isControl(text, hub.project) || !(selected || judged || isAuthority(text))) {
      panel.setCommandText('')
      setShowsCommander(true)
      return commander.send(text, hub.project, selection)
    }
    const isSaved = await taskCaptureOf(workbench).captureTeamHubCommand(text)
    if (isSaved && panel.state.getState().commandText === text) panel.setCommandText('')
  }

  return (
    <>
      <form className="team-hub-command" onSubmit={send}>
        <div>
          <input
            aria-label="Tell the team"
            placeholder={
              selected ? `Tell ${selected.member} what's next` : 'Drop a goal, a task or a decision'
            }
            value={text}
            onChange={({ target }) => {
              panel.setCommandText(target.value)
              // The line below now tells where the new words are headed.
              if (!isBusy) panel.setCommandNotice(null)
            }}
          />
          <Button type="submit" look="primary" disabled={!text.trim() || isBusy}>
            Send
          </Button>
        </div>
        <p role="status" title={notice ?? undefined}>
          {judged
            ? `This applies to: ${goalCopyForCommand(judged.goalLine)}`
            : notice || teamInputRouteLabel(text, selection)}
        </p>
      </form>
      <Fold
        title="Commander"
        note={
          watched ? (
            <span data-team-hub-orchestrator-queue="true">{`${watched.detail} · ${watched.title}`}</span>
          ) : (
            'Its answers and reports'
          )
        }
        data-team-hub-commander-disclosure="true"
        open={showsCommander}
        onToggle={({ currentTarget }) => setShowsCommander(currentTarget.open)}
      >
        {showsCommander && <CommanderTranscript projectId={hub.project.id} />}
      </Fold>
    </>
  )
}
