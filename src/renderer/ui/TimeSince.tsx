import { useState } from 'react'
import { MINUTE_MS } from '../../lib/base/durations'
import { timeAgo } from './timeAgo'
import { usePoll } from './usePoll'

/** Goes on counting in a row that nothing else draws again. */
export function TimeSince({ time }: { time: number }) {
  const [, setNow] = useState(0)
  usePoll(() => setNow(Date.now()), MINUTE_MS)
  return timeAgo(time)
}
