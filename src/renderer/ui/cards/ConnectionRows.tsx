import { useState } from 'react'
import { Button } from '../Button'
import { CardFrame, type FrameProps } from './CardFrame'
import { type Connection, ConnectionRow, type ConnectionRowProps } from './ConnectionRow'
import { connectionLabels } from './connectionStates'

export interface ConnectionRowsProps extends FrameProps, Omit<ConnectionRowProps, 'connection' | 'labels'> {
  connections: Connection[]
  /** Further ones wait behind a button. */
  visibleLimit?: number
  labels?: Partial<typeof connectionLabels>
}

export function ConnectionRows({
  connections,
  visibleLimit = Number.POSITIVE_INFINITY,
  labels: ownLabels,
  onConnect,
  onDisconnect,
  onCancel,
  onRetry,
  width = 'wide',
  ...frame
}: ConnectionRowsProps) {
  const [showsAll, setShowsAll] = useState(false)
  const labels = { ...connectionLabels, ...ownLabels }
  const isLimited = !showsAll && Number.isFinite(visibleLimit)
  const shown = isLimited ? connections.slice(0, Math.max(0, Math.trunc(visibleLimit))) : connections
  const hidden = connections.length - shown.length
  return (
    <CardFrame {...frame} width={width}>
      {connections.length === 0 && <p>{labels.empty}</p>}
      {shown.map(connection => (
        <ConnectionRow
          key={connection.id}
          {...{ connection, labels, onConnect, onDisconnect, onCancel, onRetry }}
        />
      ))}
      {hidden > 0 && (
        <Button look="quiet" onClick={() => setShowsAll(true)}>
          Show {hidden} more
        </Button>
      )}
    </CardFrame>
  )
}
