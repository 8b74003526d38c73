import { useState } from 'react'
import { jsonOf } from '../../../lib/base/json/json'
import { windowStorage } from '../../windowStorage'
import { type AllWorkRow, AllWorkView } from './AllWorkView'

const SEEN_KEY = 'tarquen:all-work-seen:v1'

export interface AllWorkListProps {
  work: readonly AllWorkRow[]
  onBack?: () => void
  backLabel?: string
  onOpenChat: (memberSlug: string) => void
}

/** What the team does and has done: running work first, then the latest. A result is new until it has been opened. */
export function AllWorkList({ work, onOpenChat, ...back }: AllWorkListProps) {
  const [seen, setSeen] = useState(readSeen)
  const isRunning = ({ state }: AllWorkRow) => Number(state === 'running')
  const rows = work
    .map(
      (row): AllWorkRow => (row.state === 'new' && seen.has(row.seenKey) ? { ...row, state: 'done' } : row),
    )
    .sort((one, other) => isRunning(other) - isRunning(one) || other.at - one.at)

  function open({ seenKey, slug }: AllWorkRow): void {
    if (seenKey) {
      // Other windows add to it too.
      const grown = new Set([...seen, ...readSeen(), seenKey])
      windowStorage.write(SEEN_KEY, JSON.stringify([...grown]))
      setSeen(grown)
    }
    if (slug) onOpenChat(slug)
  }
  return <AllWorkView rows={rows} {...back} onOpenChat={open} />
}

function readSeen(): ReadonlySet<unknown> {
  const stored = jsonOf(windowStorage.read(SEEN_KEY) ?? '')
  return new Set(Array.isArray(stored) ? stored : [])
}
