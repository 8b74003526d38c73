import { AllWorkList, type AllWorkListProps } from '../../apps/allWork/AllWorkList'
import { useWorkbench } from '../../frame'
import { useRosterRows } from '../roster/useRosterRows'
import { teamScreenOf } from '../teamScreen'
import { recentWorkOf } from './recentWork'
import { useWorkFacts } from './useWorkFacts'
import './work.css'
import { allWorkRows } from './workRows'

const LIST_STATES = {
  running: 'running',
  needs_you: 'waiting',
  blocked: 'waiting',
  finished: 'new',
  stopped: 'stopped',
} as const

export function AllWork({ projectId }: { projectId: string }) {
  const screen = teamScreenOf(useWorkbench())
  return (
    <TeamWorkList
      projectId={projectId}
      backLabel="← Team chat"
      onBack={() => screen.state.setState({ showsAllWork: false })}
    />
  )
}

export function TeamWorkList({
  projectId,
  ...back
}: { projectId: string } & Pick<AllWorkListProps, 'onBack' | 'backLabel'>) {
  const workbench = useWorkbench()
  const screen = teamScreenOf(workbench)
  const rows = allWorkRows(useWorkFacts(projectId, useRosterRows(projectId)))
  return (
    <div className="members-all-work">
      <AllWorkList
        work={rows.map(row => ({
          ...row,
          state: LIST_STATES[row.state],
          at: row.at ?? row.startedAt ?? Date.now(),
        }))}
        {...back}
        onSeen={recentWorkOf(workbench).markSeen}
        onOpenChat={row => screen.showWork(projectId, row)}
      />
    </div>
  )
}
