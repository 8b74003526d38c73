import { type RefObject, useEffect } from 'react'
import { useFeed } from '../sessionContext'

const MOVES_DOWN = ['ArrowDown', 'PageDown', 'End', ' ', 'j']
/** Scrolling goes on for a moment after the key or the wheel. */
const MOVE_LASTS_MS = 800
/** A card has been read after this long in view. */
const SHORTEST_READING_MS = 1500
const MOST_PASSES = 50

/**
 * Learns from the person's own scrolling, not the list's: they have passed over the cards that they read and left, and
 * at the end they want more.
 */
export function useMovementWatch(scroller: RefObject<HTMLElement | null>): void {
  const session = useFeed()
  useEffect(() => {
    const { client, cards, view, rounds, live } = session
    const list = scroller.current!
    const sessionId = crypto.randomUUID()
    const passed = new Set<string>()
    let passes: string[] = []
    let inViewSince = new Map<string, number>()
    let movedAt = Number.NEGATIVE_INFINITY
    /** Asking costs a run of every member, so the end asks by itself only once. */
    let isArmed = true

    function look(): void {
      const now = performance.now()
      const { byId, exits, lists } = cards.getState()
      const isMoving = now - movedAt < MOVE_LASTS_MS
      for (const [id, since] of inViewSince) {
        const wasRead = isMoving && now - since >= SHORTEST_READING_MS && !live.visibleIds.includes(id)
        const card = byId[id]
        if (
          !wasRead ||
          !card ||
          exits[id] ||
          passed.has(id) ||
          !(card.needsDecision || (card.kind === 'result' && !card.seen))
        )
          continue
        passed.add(id)
        passes.push(id)
      }
      inViewSince = new Map(live.visibleIds.map(id => [id, inViewSince.get(id) ?? now]))
      const isAtEnd = list.scrollHeight - list.clientHeight - list.scrollTop < 48 && !lists.all.nextCursor
      if (isMoving && isAtEnd && isArmed && view.getState().filter === 'all') {
        isArmed = false
        void rounds.ping('scroll')
      }
    }

    function move(isDown: boolean): void {
      movedAt = isDown ? performance.now() : Number.NEGATIVE_INFINITY
      look()
    }

    /** If sending fails, a card is only shown once more. */
    function sendPasses(): void {
      if (passes.length > 0) void client.pass(passes.slice(0, MOST_PASSES), sessionId)
      passes = passes.slice(MOST_PASSES)
    }

    const listening = new AbortController()
    const options = { passive: true, signal: listening.signal }
    list.addEventListener('scroll', look, options)
    list.addEventListener('wheel', ({ deltaY }) => move(deltaY > 0), options)
    list.addEventListener(
      'keydown',
      ({ key, target }) => {
        if (!(target as Element).closest(key === ' ' ? 'button, :read-write' : ':read-write'))
          move(MOVES_DOWN.includes(key))
      },
      options,
    )
    const timer = setInterval(sendPasses, 3000)
    look()
    return () => {
      listening.abort()
      clearInterval(timer)
      sendPasses()
    }
  }, [session, scroller])
}
