import { type AllWorkRow, AllWorkView } from './AllWorkView'

export interface AllWorkListProps {
  work: readonly AllWorkRow[]
  onBack?: () => void
  backLabel?: string
  /** Marks an opened result as seen. */
  onSeen: (seenKey: string) => void
  onOpenChat: (row: AllWorkRow) => void
}

/** The team's work: running work first, then the latest. */
export function AllWorkList({ work, onSeen, onOpenChat, ...back }: AllWorkListProps) {
  const isRunning = ({ state }: AllWorkRow) => Number(state === 'running')
  const rows = work.toSorted((one, other) => isRunning(other) - isRunning(one) || other.at - one.at)

  function open(row: AllWorkRow): void {
    if (row.seenKey) onSeen(row.seenKey)
    onOpenChat(row)
  }
  return <AllWorkView rows={rows} {...back} onOpenChat={open} />
}
