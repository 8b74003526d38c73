/** A card before it is written, and after it is dismissed. */
import { useEffect, useState } from 'react'
import { capitalizeLabel } from '../../../lib/base/text/capitalizeLabel'
import type { FeedCard } from '../../../lib/feed/view/records'
import type { FeedDraft } from '../../../lib/feed/view/state/drafts'
import { Button } from '../../ui'
import { FeedOrb } from '../parts'
import { useFeed, useView } from '../sessionContext'
import { CardVisual } from './CardVisual'

export function FormingFeedCard({
  draft: { key, member, title, why, visual, note, done, light },
}: {
  draft: FeedDraft
}) {
  return (
    <article
      className="feed-card"
      data-forming={key}
      data-done={done}
      data-note={note ? true : undefined}
      aria-busy={!done}
    >
      <FeedOrb resting={done} size={36} />
      <div className="feed-card-main">
        <header className="feed-byline">
          <strong>{capitalizeLabel(member)}</strong>
        </header>
        {light ? <p className="feed-card-text">{title || '\u00a0'}</p> : <h2>{title || '\u00a0'}</h2>}
        {why && <p className="feed-card-text">{why}</p>}
        {visual && <CardVisual visual={visual} />}
        {note && (
          <p className="feed-note" role="status">
            {note}
          </p>
        )}
        {done && !note && !light && (
          <div className="feed-actions" inert>
            <Button className="feed-approve">Approve</Button>
            <Button look="quiet">Talk</Button>
            <Button look="quiet">Dismiss</Button>
          </div>
        )}
      </div>
    </article>
  )
}

/** Stays as long as the pointer or the focus is on it. */
export function FoldedFeedCard({
  card: { id, kind, title, body },
  leaving,
}: {
  card: FeedCard
  leaving: boolean
}) {
  const { decisions } = useFeed()
  const isFocused = useView(({ focusedId }) => focusedId === id)
  const [isPointedAt, setIsPointedAt] = useState(false)
  const isHeld = isFocused || isPointedAt
  useEffect(() => {
    decisions.hold(id, isHeld)
    return () => decisions.hold(id, false)
  }, [decisions, id, isHeld])

  return (
    <article
      id={`card-${id}`}
      className="feed-card feed-folded"
      tabIndex={-1}
      aria-label={title || 'Dismissed'}
      data-card-id={id}
      data-kind={kind}
      data-folded
      data-focused={isFocused || undefined}
      data-leaving={leaving || undefined}
      onPointerEnter={() => setIsPointedAt(true)}
      onPointerLeave={() => setIsPointedAt(false)}
    >
      <p>{title || body}</p>
      <span>Dismissed</span>
      <Button
        look="quiet"
        size="small"
        aria-keyshortcuts="x"
        disabled={leaving}
        onClick={() => decisions.restore(id)}
      >
        Undo
      </Button>
    </article>
  )
}
