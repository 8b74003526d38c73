/** The background loop: its pause switch, the system's timer for it, and what it would do next. */

import { useStore } from 'zustand'
import { count } from '../../../lib/base/lists'
import { shellQuote } from '../../../lib/base/text/shellQuote'
import { restedExecution } from '../../../lib/teamHub/model/goals/loopExecutions'
import { useWorkbench } from '../../frame'
import { Button } from '../../ui'
import { plainErrorText, saveErrorText } from '../../ui/plainErrorText'
import { Fold } from '../board/marks'
import { actorLabel } from '../state/hubModel'
import { runActionsOf } from '../state/runActions'
import { taskCaptureOf } from '../state/taskCapture'
import { teamPanelOf } from '../state/teamPanel'
import type { Hub } from '../useHub'
import { ScheduledWork } from './runs'

export function SystemDisclosure({ hub: { project, model, openRuns } }: { hub: Hub }) {
  const workbench = useWorkbench()
  const panel = teamPanelOf(workbench)
  const control = useStore(panel.state, state => state.loopControl)
  const isSwitching = useStore(panel.state, state => state.loopControlBusy)
  const agent = useStore(panel.state, state => state.launchAgentStatus)
  const paused = control?.paused === true
  const executions = model.loopExecutions.map(execution =>
    restedExecution(execution, control?.restingGoals?.[execution.goalLine]),
  )
  const due = count(executions, ({ state }) => state === 'run_now')
  const status = paused ? 'paused' : agent?.loaded ? 'scheduler loaded' : due > 0 ? `${due} due` : 'quiet'

  const switchLoop = () =>
    panel
      .controlLoopCadence(paused ? 'resume' : 'pause')
      .catch(error => panel.setCommandNotice(saveErrorText(error, 'Could not change the loop. Try again.')))

  async function copyInstall(): Promise<void> {
    const isCopied = await workbench.bridge.copyText(installCommand(project.path ?? '')).catch(() => false)
    panel.setCommandNotice(
      isCopied
        ? "Copied LaunchAgent install command. Run it in the application's folder."
        : 'Could not copy the command.',
    )
  }

  return (
    <Fold title="System" note={status} data-team-hub-system="collapsed">
      <div className="team-hub-setting" data-team-hub-loop-control={paused ? 'paused' : 'armed'}>
        <span className="team-hub-stack">
          <strong>Loop control</strong>
          <small>{paused ? control.reason || 'Paused.' : 'The loop may start work that is due.'}</small>
        </span>
        <Button size="small" busy={isSwitching} onClick={switchLoop}>
          {paused ? 'Resume' : 'Pause'}
        </Button>
      </div>
      <div className="team-hub-setting">
        <span className="team-hub-stack">
          <strong>Loop runner</strong>
          <small>One pass over everything that is due.</small>
        </span>
        <Button
          size="small"
          disabled={paused}
          onClick={() => runActionsOf(workbench).runLoopTick(project.id)}
        >
          Run tick
        </Button>
      </div>
      {agent && (
        <div
          className="team-hub-setting"
          data-team-hub-launch-agent={agent.loaded ? 'loaded' : agent.installed ? 'installed' : 'missing'}
        >
          <span className="team-hub-stack">
            <strong>
              Scheduler{' '}
              {agent.loaded ? 'loaded' : agent.installed ? 'installed, not loaded' : 'not installed'}
            </strong>
            <small>
              {agent.error
                ? plainErrorText(agent.error, 'Could not read its state.')
                : 'It keeps the loop going while Nuvro is closed.'}
            </small>
          </span>
          {!agent.loaded && (
            <Button size="small" onClick={copyInstall}>
              Copy install
            </Button>
          )}
        </div>
      )}
      <ScheduledWork
        executions={executions}
        ownerOf={actorId => actorLabel(model, actorId)}
        onRun={taskCaptureOf(workbench).runScheduledWork}
        onOpen={openRuns}
      />
    </Fold>
  )
}

/** Quoted for a shell: a folder's name may hold anything. */
const installCommand = (projectPath: string) =>
  `scripts/team-hub-loop-launch-agent --project ${shellQuote(projectPath)} --install --load --execute --confirm-autonomy-policy`
