import { formatElapsed, parseRunTimestamp, useTickingNow } from '../../chat/model'
import { Button } from '../../ui'
import { timeAgo } from '../../ui/timeAgo'
import './allWork.css'

const STATE_LABELS = {
  running: 'Running',
  waiting: 'Needs you',
  stopped: 'Stopped',
  new: 'New',
  done: 'Done',
}

export interface AllWorkRow {
  key: string
  state: keyof typeof STATE_LABELS
  startedAt?: number
  /** The time of the last event. */
  at: number
  who: string
  what: string
  result?: string
  slug?: string
  /** The chat about this work; without it, the member's own chat is opened. */
  threadId?: string
  /** The key that marks it as seen. */
  seenKey?: string
}

export interface AllWorkViewProps {
  rows: readonly AllWorkRow[]
  /** Undefined if the list is part of another screen. */
  onBack?: () => void
  backLabel?: string
  onOpenChat: (row: AllWorkRow) => void
  now?: number
}

export function AllWorkView({
  rows,
  onBack,
  backLabel = '← All apps',
  onOpenChat,
  now: given,
}: AllWorkViewProps) {
  const startOf = ({ state, startedAt, at }: AllWorkRow) =>
    state === 'running' ? parseRunTimestamp(startedAt ?? at, given) : undefined
  const ticking = useTickingNow(given === undefined && rows.some(startOf))
  const now = given ?? ticking
  return (
    <section className="apps-all-work" data-all-work-view="true" data-all-work-rows={rows.length}>
      {onBack && (
        <>
          <Button look="quiet" size="small" onClick={onBack}>
            {backLabel}
          </Button>
          <h2>All work</h2>
        </>
      )}
      {rows.length === 0 && <p data-all-work-empty="">No work yet</p>}
      <ul aria-label="All work">
        {rows.map(row => {
          const start = startOf(row)
          return (
            <li key={row.key}>
              <button
                type="button"
                data-all-work-row={row.state}
                disabled={!row.slug && !row.threadId}
                onClick={() => onOpenChat(row)}
              >
                <strong data-all-work-who="">{row.who}</strong>
                <span title={row.what}>{row.what}</span>
                <small>{STATE_LABELS[row.state]}</small>
                <time>{start ? formatElapsed(now - start) : timeAgo(row.at, now)}</time>
                {row.result && <samp title={row.result}>{row.result}</samp>}
              </button>
            </li>
          )
        })}
      </ul>
    </section>
  )
}
