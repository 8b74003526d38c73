import { useEffect, useRef, useState } from 'react'
import type { Message } from '../../../types'

const PAGE_SIZE = 40

export interface EarlierMessages {
  /** Oldest first. */
  messages: readonly Message[]
  hasMore: boolean
  isLoading: boolean
  loadMore: () => void
}

/** The messages that were moved out of a room, as far back as the person has asked for them. */
export function useEarlierMessages(
  source: { projectId: string; threadId: string } | undefined,
): EarlierMessages {
  const [messages, setMessages] = useState<readonly Message[]>([])
  /** Not known before the first page. */
  const [remaining, setRemaining] = useState<number>()
  const [isLoading, setIsLoading] = useState(false)
  const isShown = useRef(true)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])

  async function loadMore() {
    const load = window.tarquen?.loadEarlierMessages
    if (!source || !load || isLoading) return
    setIsLoading(true)
    // A failed page leaves the button for another try.
    const page = await load(source.projectId, source.threadId, messages.length, PAGE_SIZE).catch(
      () => undefined,
    )
    if (!isShown.current) return
    if (page) {
      setMessages([...page.messages, ...messages])
      setRemaining(Math.max(0, Number(page.remaining) || 0))
    }
    setIsLoading(false)
  }

  return { messages, hasMore: source !== undefined && remaining !== 0, isLoading, loadMore }
}
