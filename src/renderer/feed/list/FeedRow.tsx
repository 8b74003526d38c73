import { memo, type RefCallback, useCallback, useLayoutEffect, useRef } from 'react'
import type { FeedDraft } from '../../../lib/feed/view/state/drafts'
import { FeedCardArticle } from '../card/FeedCardArticle'
import { FoldedFeedCard, FormingFeedCard } from '../card/otherCards'
import { prefersReducedMotion } from '../parts'
import { useCards, useFeed } from '../sessionContext'

interface FeedRowProps {
  rowKey: string
  cardId?: string
  draft?: FeedDraft
  measure: RefCallback<HTMLElement>
  cardRef: RefCallback<HTMLElement>
}

const CLOSING_MS = 300
const ENTERING_MS = 1000

/** It is drawn anew only when its own card has changed. */
export const FeedRow = memo(function FeedRow({ rowKey, cardId = '', draft, measure, cardRef }: FeedRowProps) {
  const { dispatch, view } = useFeed()
  const card = useCards(({ byId }) => byId[cardId])
  const exit = useCards(({ exits }) => exits[cardId])
  const enteredAt = useCards(state => state.enteredAt[rowKey] ?? 0)
  const leaving = exit?.phase === 'closing'
  const folded = exit?.kind === 'fold'
  const element = useRef<HTMLElement | null>(null)
  const attach = useCallback(
    (row: HTMLElement | null) => {
      element.current = row
      return measure(row)
    },
    [measure],
  )
  useLayoutEffect(() => {
    if (leaving)
      return collapseHeight(element.current!, prefersReducedMotion(), () =>
        dispatch({ type: 'left', id: cardId }),
      )
  }, [leaving, cardId, dispatch])
  // Folding and unfolding replace the element that had the focus.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useLayoutEffect(() => {
    if (view.getState().focusedId === cardId && document.activeElement === document.body)
      element.current?.querySelector('article')?.focus({ preventScroll: true })
  }, [folded])

  return (
    <div
      ref={attach}
      className="feed-row"
      data-row={rowKey}
      data-closing={leaving || undefined}
      data-entering={Date.now() - enteredAt < ENTERING_MS || undefined}
    >
      {draft && <FormingFeedCard draft={draft} />}
      {card &&
        (folded ? (
          <FoldedFeedCard card={card} leaving={leaving} />
        ) : (
          <FeedCardArticle card={card} cardRef={cardRef} />
        ))}
    </div>
  )
})

/** Frame by frame and in whole pixels, so that the list can make up for each step. Answers how to cancel. */
function collapseHeight(element: HTMLElement, atOnce: boolean, onDone: () => void): () => void {
  const height = element.offsetHeight
  const began = performance.now()
  let frame = 0
  function step(): void {
    const left = atOnce ? 0 : Math.max(0, 1 - (performance.now() - began) / CLOSING_MS)
    element.style.height = `${Math.round(height * left ** 3)}px`
    if (left > 0) frame = requestAnimationFrame(step)
    else onDone()
  }
  step()
  return () => {
    cancelAnimationFrame(frame)
    element.style.height = ''
  }
}
