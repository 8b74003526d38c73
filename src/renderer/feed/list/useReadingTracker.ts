import { type RefCallback, type RefObject, useEffect, useState } from 'react'
import { createFeedReadingTelemetry } from '../../../lib/feed/view/readingTelemetry'
import { useFeed } from '../sessionContext'

/** Tells the reading telemetry which cards are in view. Answers the ref for every card's element. */
export function useReadingTracker(scroller: RefObject<HTMLElement | null>): RefCallback<HTMLElement> {
  const { client, decisions } = useFeed()
  const [tracker] = useState(createFeedReadingTracker)
  useEffect(() => {
    let stop: (() => void) | undefined
    // A view that goes at once has not been read.
    const timer = setTimeout(() => {
      const isVisible = () => document.visibilityState === 'visible'
      const telemetry = createFeedReadingTelemetry({
        sessionId: crypto.randomUUID(),
        now: () => performance.now(),
        clock: () => new Date().toISOString(),
        send: client.events,
        visible: isVisible(),
      })
      const followPage = () => telemetry.setVisible(isVisible())
      telemetry.start()
      document.addEventListener('visibilitychange', followPage)
      const stops = [
        tracker.watch(scroller.current, telemetry.cardInView),
        decisions.onDecided(telemetry.decided),
      ]
      stop = () => {
        document.removeEventListener('visibilitychange', followPage)
        for (const end of stops) end()
        telemetry.stop()
      }
    })
    return () => {
      clearTimeout(timer)
      stop?.()
    }
  }, [client, decisions, tracker, scroller])
  return tracker.cardRef
}

function createFeedReadingTracker() {
  const elements = new Set<HTMLElement>()
  let watching: { observer: IntersectionObserver; tell(card: Element, inView: boolean): void } | undefined

  return {
    cardRef(element: HTMLElement | null) {
      if (!element) return
      elements.add(element)
      watching?.observer.observe(element)
      return () => {
        elements.delete(element)
        watching?.observer.unobserve(element)
        watching?.tell(element, false)
      }
    },

    watch(root: HTMLElement | null, cardInView: (id: string, inView: boolean) => void): () => void {
      const tell = (card: Element, inView: boolean) => cardInView(card.getAttribute('data-card-id')!, inView)
      const observer = new IntersectionObserver(
        entries => {
          for (const { target, intersectionRatio } of entries) tell(target, intersectionRatio >= 0.5)
        },
        { root, threshold: [0, 0.5, 1] },
      )
      watching = { observer, tell }
      for (const element of elements) observer.observe(element)
      return () => {
        observer.disconnect()
        watching = undefined
      }
    },
  }
}
