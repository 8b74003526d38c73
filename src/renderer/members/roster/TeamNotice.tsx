import { X } from 'lucide-react'
import { useStore } from 'zustand'
import { usePlace, useWorkbench } from '../../frame'
import { teamPanelOf } from '../../teamHub/state/teamPanel'
import { Button, IconButton } from '../../ui'
import { teammateRemovalOf } from '../dashboard/teammateRemoval'
import { teamScreenOf } from '../teamScreen'

/** "Undo" brings the teammate back, but not its tasks. */
const TASKS_STAY = {
  stop: 'Their tasks stay stopped, also after “Undo”.',
  reassign: 'Their tasks stay with the new owner, also after “Undo”.',
}

/** How the last thing that was done to the team went; the hub tells it itself. Archiving can be taken back here. */
export function TeamNotice() {
  const workbench = useWorkbench()
  const panel = teamPanelOf(workbench)
  const screen = teamScreenOf(workbench)
  const notice = useStore(panel.state, state => state.commandNotice)
  const isInHub = usePlace(({ mainView }) => mainView === 'teamHub')
  const removal = useStore(screen.state, ({ panel }) => (panel.kind === 'archived' ? panel : undefined))
  const archived = removal?.entry
  const tasksStay = removal?.tasksWent ? ` ${TASKS_STAY[removal.tasksWent]}` : ''
  const text = removal ? removal.error || `Archived ${removal.entry.name}.${tasksStay}` : !isInHub && notice
  function dismiss(): void {
    panel.setCommandNotice(null)
    if (archived) screen.setDashboardOpen(false)
  }
  return (
    <div className="members-notice" role="status">
      {text && (
        <>
          <span title={text}>{text}</span>
          {archived && (
            <Button size="small" onClick={() => teammateRemovalOf(workbench).restore(archived)}>
              Undo
            </Button>
          )}
          <IconButton size="small" label="Dismiss" icon={<X />} onClick={dismiss} />
        </>
      )}
    </div>
  )
}
