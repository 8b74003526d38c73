import { useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import type { Message } from '../../../types'
import { ForScreenReaders, useMoment } from '../../ui'
import { useIsRunning } from '../model'
import { spokenWords } from './spokenWords'

/** Long enough to be taken up, and gone before somebody who walks through the page meets the reply a second time. */
const STAYS_MS = 7000

interface HeardRepliesProps {
  threadId: string
  messages: readonly Message[]
  assistantLabel?: string
}

/**
 * Tells a screen reader that a reply is on its way, and then the whole of it, once. The list of messages says nothing
 * by itself: it changes with every word. This stands beside the page, so that a dialog doesn't silence it.
 */
export function HeardReplies({ threadId, messages, assistantLabel = 'Nuvro' }: HeardRepliesProps) {
  const isRunning = useIsRunning(threadId)
  // Only what changes in a region is read out, so it begins empty.
  const [isWorking, setWorking] = useState(false)
  useEffect(() => setWorking(isRunning), [isRunning])

  const known = useRef<ReadonlySet<string>>(undefined)
  const [news, tell] = useMoment<readonly Message[]>(STAYS_MS)
  useEffect(() => {
    const replies = messages.filter(({ role, pending }) => role === 'assistant' && !pending)
    const before = known.current
    // A known reply may be pending again while it is saved.
    known.current = new Set([...(before ?? []), ...replies.map(({ id }) => id)])
    const fresh = before ? replies.filter(({ id }) => !before.has(id)) : []
    if (fresh.length > 0) tell(fresh)
  }, [messages, tell])

  return createPortal(
    <ForScreenReaders as="div" role="status" aria-live="polite" aria-atomic="false">
      {isWorking && <p>{assistantLabel} is working</p>}
      {news?.map(reply => (
        <p key={reply.id}>
          {assistantLabel}: {spokenWords(reply) || 'Done'}
        </p>
      ))}
    </ForScreenReaders>,
    document.body,
  )
}
