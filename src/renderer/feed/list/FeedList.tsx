import { ArrowUp } from 'lucide-react'
import {
  type ReactNode,
  type SyntheticEvent,
  useEffect,
  useLayoutEffect,
  useMemo,
  useReducer,
  useRef,
  useState,
} from 'react'
import { useStore } from 'zustand'
import type { FeedCard } from '../../../lib/feed/view/records'
import { Button } from '../../ui'
import { isFocusFree } from '../../ui/isFocusFree'
import { useCards, useFeed, useView } from '../sessionContext'
import { FeedRow } from './FeedRow'
import { createFeedWindowedList } from './feedWindow'
import { PostForm } from './PostForm'
import { useMovementWatch } from './useMovementWatch'
import { useReadingTracker } from './useReadingTracker'
import './list.css'

/** This close to the last row, the next page is fetched. */
const ROWS_AHEAD = 8

export function FeedList({ end: endOfFeed }: { end: ReactNode }) {
  const session = useFeed()
  const { view, live, lists } = session
  const state = useCards(all => all)
  const filter = useView(now => now.filter)
  const more = useView(now => now.more)
  const round = useStore(session.rounds.state)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the session makes the rows from these
  const rows = useMemo(() => session.rows(), [session, state, round])

  const [, draw] = useReducer((drawings: number) => drawings + 1, 0)
  const [window] = useState(() =>
    createFeedWindowedList(
      session,
      ({ cardId = '' }) => estimate(session.cards.getState().byId[cardId]),
      draw,
    ),
  )
  const scroller = useRef<HTMLDivElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const spacer = useRef<HTMLDivElement>(null)
  const cardRef = useReadingTracker(scroller)
  useMovementWatch(scroller)
  useLayoutEffect(
    () => window.begin({ scroller: scroller.current!, list: list.current!, spacer: spacer.current! }),
    [window],
  )
  useLayoutEffect(window.afterDrawing)
  useEffect(
    () => view.subscribe(({ reveal }, before) => reveal && reveal !== before.reveal && window.reveal(reveal)),
    [view, window],
  )
  // Focused, so that arrow keys and space scroll at once.
  useEffect(() => {
    if (isFocusFree() && !document.activeElement?.closest('.feed-view'))
      scroller.current?.focus({ preventScroll: true })
  }, [])

  const { start, end, padTop, padBottom, unseen } = window.viewOf(rows)
  const cursor = state.lists[filter].nextCursor
  const wantsMore = cursor !== null && end + ROWS_AHEAD >= rows.length && !more.loading && !more.error
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page brings a new cursor
  useEffect(() => void (wantsMore && lists.loadMore()), [wantsMore, cursor, lists])

  const cardUnder = ({ target }: SyntheticEvent) =>
    (target as Element).closest<HTMLElement>('[data-card-id]')?.dataset.cardId ?? null
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only notes where the person is */}
      <div
        ref={scroller}
        className="feed-scroller"
        tabIndex={-1}
        onPointerMove={event => window.read(cardUnder(event) ?? view.getState().focusedId)}
        onPointerLeave={() => window.read(view.getState().focusedId)}
        onFocus={event => {
          const id = cardUnder(event)
          if (id) session.focusCard(id)
          window.read(live.readingId)
        }}
      >
        <div ref={window.measure} className="feed-column">
          {filter === 'all' && <PostForm />}
        </div>
        <div
          ref={list}
          className="feed-column"
          role="feed"
          aria-label="Cards"
          aria-busy={more.loading}
          style={{ paddingTop: padTop, paddingBottom: padBottom }}
        >
          {rows.slice(start, end).map(({ key, cardId, draft }) => (
            <FeedRow
              key={key}
              rowKey={key}
              cardId={cardId}
              draft={draft}
              measure={window.measure}
              cardRef={cardRef}
            />
          ))}
        </div>
        <div ref={window.measure} className="feed-column">
          {endOfFeed}
        </div>
        <div ref={spacer} />
      </div>
      {unseen > 0 && (
        <Button
          className="feed-new"
          look="primary"
          size="small"
          icon={<ArrowUp />}
          onClick={() => session.focusCard(null, { reveal: true })}
        >
          {unseen} new
        </Button>
      )}
    </>
  )
}

/** In pixels, for a row that hasn't been on the page yet. */
function estimate(card: FeedCard | undefined): number {
  if (!card) return 96
  const lines = [card.title, card.why ?? card.body].reduce(
    (sum, text) => sum + Math.min(6, Math.ceil(text.length / 80)),
    0,
  )
  return 96 + lines * 24 + (card.visual ? 120 : 0) + (card.proof ? 40 : 0) + card.replies.length * 32
}
