import type { FormEvent } from 'react'
import { useStore } from 'zustand'
import { goalCopyForCommand, type TeamHubSimRow } from '../../lib/teamHub/model'
import { useWorkbench } from '../frame'
import { Button } from '../ui'
import './commandBox.css'
import { isVerdict, packetMeantBy, taskCaptureOf } from './state/taskCapture'
import { teamPanelOf } from './state/teamPanel'
import type { Hub } from './useHub'

/** One line that becomes a task, or a word on the task at hand. Below it, what the last action came to. */
export function CommandBox({ hub, selected }: { hub: Hub; selected?: TeamHubSimRow }) {
  const workbench = useWorkbench()
  const panel = teamPanelOf(workbench)
  const text = useStore(panel.state, state => state.commandText)
  const isBusy = useStore(panel.state, state => state.commandBusy)
  const notice = useStore(panel.state, state => state.commandNotice)
  const judged = isVerdict(text) && packetMeantBy(text, hub.model, selected?.actorId)

  async function send(event: FormEvent): Promise<void> {
    event.preventDefault()
    const isSaved = await taskCaptureOf(workbench).captureTeamHubCommand(text)
    if (isSaved && panel.state.getState().commandText === text) panel.setCommandText('')
  }

  return (
    <form className="team-hub-command" onSubmit={send}>
      <div>
        <input
          aria-label="Tell the team"
          placeholder={selected ? `Tell ${selected.member} what's next` : 'Drop a goal, a task or a decision'}
          value={text}
          onChange={({ target }) => panel.setCommandText(target.value)}
        />
        <Button type="submit" look="primary" disabled={!text.trim() || isBusy}>
          Send
        </Button>
      </div>
      <p role="status" title={notice ?? undefined}>
        {judged ? `This applies to: ${goalCopyForCommand(judged.goalLine)}` : notice}
      </p>
    </form>
  )
}
