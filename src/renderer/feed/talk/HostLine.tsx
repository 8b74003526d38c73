import { capitalizeLabel } from '../../../lib/base/text/capitalizeLabel'
import type { FeedDiscussion } from '../../../lib/feed/view/records'
import { discussionLine, pickLine } from '../../../lib/feed/view/words/statusLines'
import { Dots, TextButton } from '../parts'

interface HostLineProps {
  discussion: FeedDiscussion | null
  error?: string
  onRetry(): void
}

/** The state of a card's discussion. Nothing after a success: its answers tell. */
export function HostLine({ discussion, error, onRetry }: HostLineProps) {
  const status = discussion?.status
  if (!error && (!discussion || (status === 'done' && !discussion.message && !discussion.queued))) return null
  const isBusy = status === 'choosing' || status === 'asking'
  const hasFailed = Boolean(error) || status === 'failed' || status === 'stopped'
  return (
    <div className="feed-host" role="status" aria-busy={isBusy} data-discussion={status ?? 'error'}>
      <p className="feed-line">
        <strong>Nuvro</strong>
        <span data-failed={hasFailed || undefined}>
          {error ?? (discussion && discussionLine(discussion))}
        </span>
        {isBusy && <Dots />}
        {discussion?.queued && <span>Your newest words are next</span>}
        {(error || discussion?.canRetry) && <TextButton onClick={onRetry}>Try again</TextButton>}
      </p>
      {discussion && discussion.picks.length > 0 && (
        <ul aria-label="Asked">
          {discussion.picks.map(pick => (
            <li key={pick.member} className="feed-line">
              <strong>{capitalizeLabel(pick.member)}</strong>
              {pick.angle && <span>{pick.angle}</span>}
              <span data-failed={pick.status === 'failed' || undefined}>{pickLine(pick)}</span>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
