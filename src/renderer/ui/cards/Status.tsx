import './status.css'

const labels: Record<string, string> = {
  running: 'Running',
  completed: 'Done',
  failed: 'Failed',
  review: 'In review',
  queued: 'Queued',
}

export const statusLabel = (status: string): string =>
  labels[status] ?? status.replace(/[-_]+/g, ' ').replace(/^./, first => first.toUpperCase())

/** How a task or a call is doing, as a colour. The words beside it say it, too. */
export const StatusMark = ({ status }: { status: string }) => (
  <span className="ui-kit-mark" data-status={status} aria-hidden="true" />
)

export type WorkState = 'working' | 'stopped' | 'done'

export const StateDot = ({ state }: { state: WorkState }) => (
  <span className="ui-kit-mark" data-state={state} aria-hidden="true" />
)
