import { CardFrame, type FrameProps } from './CardFrame'
import { StatusMark, statusLabel } from './Status'
import './taskRows.css'

export interface TaskRow {
  id: string
  title: string
  detail?: string
  status: string
  /** From 0 to 1, while it runs. */
  progress?: number
  selected?: boolean
}

export interface TaskRowsProps extends FrameProps {
  tasks: TaskRow[]
  onSelect?: (task: TaskRow) => void
}

export const TaskRows = ({ tasks, onSelect, ...frame }: TaskRowsProps) => (
  <CardFrame {...frame}>
    <div className="ui-kit-list">
      {tasks.map(task => (
        <button
          key={task.id}
          type="button"
          className="ui-kit-item"
          aria-pressed={Boolean(task.selected)}
          onClick={() => onSelect?.(task)}
        >
          <StatusMark status={task.status} />
          <span className="ui-kit-grow">
            {task.title}
            {task.detail && <small className="ui-kit-detail">{task.detail}</small>}
          </span>
          {task.status === 'running' && task.progress !== undefined && <Progress share={task.progress} />}
          <span className="ui-kit-quiet">{statusLabel(task.status)}</span>
        </button>
      ))}
    </div>
  </CardFrame>
)

function Progress({ share }: { share: number }) {
  const percent = Math.round(Math.min(1, Math.max(0, share)) * 100)
  return (
    <span className="ui-kit-progress">
      <i style={{ width: `${percent}%` }} />
      <small>{percent}%</small>
    </span>
  )
}
