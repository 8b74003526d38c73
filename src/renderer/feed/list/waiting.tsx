/** Shown until the first cards have come. */
import { useEffect, useState } from 'react'
import { FeedOrb } from '../parts'
import { useFeed } from '../sessionContext'

/** A notice shown earlier would only flash. */
const NOTICE_AFTER_MS = 300

export function FeedOpeningNotice() {
  const { client } = useFeed()
  const [isDue, setIsDue] = useState(false)
  const [line, setLine] = useState<string | null>(null)
  useEffect(() => {
    void client.opening(false).then(setLine)
    const timer = setTimeout(() => setIsDue(true), NOTICE_AFTER_MS)
    return () => clearTimeout(timer)
  }, [client])
  if (!isDue) return null
  return (
    <div className="feed-middle" role="status">
      <FeedOrb />
      <strong>Opening Element</strong>
      {line && <p>{line}</p>}
    </div>
  )
}

export const FeedSkeleton = ({ rows = 3 }: { rows?: number }) => (
  <div className="feed-column feed-skeleton" aria-hidden>
    {[...Array(rows).keys()].map(row => (
      <div key={row}>
        <span />
        <i style={{ width: `${30 + ((11 * row) % 14)}%`, height: 12 }} />
        <i style={{ width: `${84 - ((9 * row) % 18)}%`, height: 16 }} />
        <i style={{ width: `${52 + ((13 * row) % 20)}%`, height: 14 }} />
      </div>
    ))}
  </div>
)
