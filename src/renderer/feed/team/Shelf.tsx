import { ChevronDown } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import type { FeedCard } from '../../../lib/feed/view/records'
import {
  type ShelfLabel,
  shelfRows,
  waitsForReview,
  workingShelfCards,
} from '../../../lib/feed/view/state/shelf'
import { Button, Spinner } from '../../ui'
import { FeedCardArticle } from '../card/FeedCardArticle'
import { Dots, Face, Problem } from '../parts'
import { useCards, useFeed, useView } from '../sessionContext'

const TONES: Partial<Record<ShelfLabel, string>> = {
  Failed: 'danger',
  Finished: 'success',
  'Needs you': 'accent',
  'Ready for review': 'accent',
}

/** The approved work. Its line is always there, and opens over the list, so that no card moves. */
export function Shelf() {
  const { view } = useFeed()
  const isOpen = useView(state => state.isShelfOpen)
  const working = workingShelfCards(useCards(all => all))
  const shelf = useRef<HTMLElement>(null)
  const setOpen = (isShelfOpen: boolean) => view.setState({ isShelfOpen, shelfCardId: null })
  const [first] = working

  useEffect(() => {
    if (!isOpen) return
    const listening = new AbortController()
    const close = () => view.setState({ isShelfOpen: false, shelfCardId: null })
    document.addEventListener(
      'pointerdown',
      ({ target }) => (target as Element).closest('.feed-shelf, .ui-float') || close(),
      listening,
    )
    document.addEventListener(
      'keydown',
      ({ key, defaultPrevented }) => {
        if (key !== 'Escape' || defaultPrevented) return
        close()
        shelf.current?.querySelector('button')?.focus()
      },
      listening,
    )
    return () => listening.abort()
  }, [isOpen, view])

  return (
    <section ref={shelf} className="feed-shelf" aria-label="Working">
      <button
        type="button"
        className="feed-shelf-head"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        {first ? (
          <>
            {!first.waiting && <Dots />}
            <strong>{first.author.name}</strong>
            <span>{first.title || first.body}</span>
            {working.length > 1 && <small>and {working.length - 1} more</small>}
          </>
        ) : (
          <span>No work under way</span>
        )}
        <ChevronDown />
      </button>
      {isOpen && <ShelfRows working={working} />}
    </section>
  )
}

function ShelfRows({ working }: { working: FeedCard[] }) {
  const { view, finished } = useFeed()
  const { cards, cursor, loading, failure } = useStore(finished.state)
  const inReview = useCards(useShallow(({ byId }) => Object.values(byId).filter(waitsForReview)))
  const changeTick = useView(state => state.changeTick)
  const openId = useView(state => state.shelfCardId)
  const [closingId, setClosingId] = useState<string | null>(null)
  const opened = useCards(({ byId }) => byId[openId ?? '']) ?? cards.find(({ id }) => id === openId)
  // biome-ignore lint/correctness/useExhaustiveDependencies: read again whenever the source has changed
  useEffect(() => void finished.load(), [finished, changeTick])

  const rows = shelfRows(working, [...inReview, ...cards])
  function toggle(id: string): void {
    setClosingId(openId)
    view.setState({ shelfCardId: id === openId ? null : id })
  }
  const hasOwnRow = rows.some(({ card }) => card.id === openId)
  return (
    <div className="feed-shelf-rows">
      {opened && !hasOwnRow && <ShelfCard card={opened} />}
      {openId && !opened && !loading && (
        <p className="feed-note">That card is no longer among the loaded ones.</p>
      )}
      <ul>
        {rows.map(({ card, label, origin }) => (
          <li key={origin}>
            <button type="button" aria-expanded={card.id === openId} onClick={() => toggle(card.id)}>
              <Face who={card.author} size={22} />
              <span>{card.title || card.body}</span>
              <small className="feed-tag" data-tone={TONES[label]}>
                {label}
              </small>
            </button>
            {card.id === openId ? (
              <ShelfCard card={opened ?? card} />
            ) : (
              card.id === closingId && <ShelfCard card={card} closing onClosed={() => setClosingId(null)} />
            )}
          </li>
        ))}
      </ul>
      {rows.length === 0 &&
        !failure &&
        (loading ? (
          <Spinner />
        ) : (
          <p className="feed-note">What you approve is listed here, from its start to its result.</p>
        ))}
      <Problem>{failure?.message}</Problem>
      {(failure || cursor) && (
        <Button look="quiet" size="small" busy={loading} onClick={finished.more}>
          {failure ? 'Try again' : 'Show earlier work'}
        </Button>
      )}
    </div>
  )
}

function ShelfCard({ card, closing, onClosed }: { card: FeedCard; closing?: true; onClosed?(): void }) {
  const box = useRef<HTMLDivElement>(null)
  // With less motion asked for there is nothing to wait for.
  useEffect(() => {
    if (onClosed)
      void Promise.allSettled(box.current!.getAnimations().map(({ finished }) => finished)).then(onClosed)
  }, [onClosed])
  return (
    <div
      ref={box}
      id={closing ? undefined : 'feed-shelf-card'}
      className="feed-shelf-card"
      data-shelf-card={card.id}
      data-closing={closing}
      inert={closing}
    >
      <FeedCardArticle card={card} isOnShelf />
    </div>
  )
}
