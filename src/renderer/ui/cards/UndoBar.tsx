import { useEffect, useState } from 'react'
import { Button } from '../Button'
import { CardFrame, type FrameProps } from './CardFrame'
import { Facts } from './Facts'
import './undoBar.css'
import { useSettle } from './useSettle'

export interface UndoItem {
  id: string
  title: string
}

export interface UndoBarProps extends FrameProps {
  title: string
  undoTitle?: string
  items: UndoItem[]
  archiveLabel?: string
  undoLabel?: string
  /** How long an archive can be taken back. */
  windowSeconds?: number
  secondsLabel?: string
  countLabel?: string
  onArchive?: (item: UndoItem) => void
  onUndo?: (item: UndoItem) => void
}

export function UndoBar({
  title,
  undoTitle = 'Take it back',
  items: initialItems,
  archiveLabel = 'Archive',
  undoLabel = 'Undo',
  windowSeconds = 6,
  secondsLabel = 'Seconds left',
  countLabel = 'On the list',
  onArchive,
  onUndo,
  ...frame
}: UndoBarProps) {
  const [items, setItems] = useState(initialItems)
  const [archived, setArchived] = useState<{ item: UndoItem; at: number; until: number }>()
  const [remaining, setRemaining] = useState(0)
  const { settle, settled } = useSettle()

  useEffect(() => {
    if (!archived) return
    const clock = setInterval(() => {
      const left = archived.until - performance.now()
      setRemaining(left)
      if (left <= 0) setArchived(undefined)
    }, 100)
    return () => clearInterval(clock)
  }, [archived])

  function archive(item: UndoItem) {
    setItems(items.filter(other => other !== item))
    setArchived({ item, at: items.indexOf(item), until: performance.now() + windowSeconds * 1000 })
    setRemaining(windowSeconds * 1000)
    onArchive?.(item)
  }

  function undo() {
    if (!archived) return
    setItems(items.toSpliced(archived.at, 0, archived.item))
    settle(archived.item.id)
    setArchived(undefined)
    onUndo?.(archived.item)
  }

  return (
    <CardFrame {...frame}>
      <h3 className="ui-kit-title">{title}</h3>
      <ul className="ui-kit-list">
        {items.map(item => (
          <li key={item.id} className="ui-kit-item" data-settle={settled(item.id)}>
            <span className="ui-kit-grow">{item.title}</span>
            <Button size="small" look="quiet" onClick={() => archive(item)}>
              {archiveLabel}
            </Button>
          </li>
        ))}
      </ul>
      <Facts facts={[{ label: countLabel, value: items.length }]} />
      {archived && (
        <div className="ui-kit-undo" role="status">
          <span className="ui-kit-grow">
            <strong>{undoTitle}</strong>
            <small>{archived.item.title}</small>
          </span>
          <span className="ui-kit-undo-seconds" aria-hidden="true">
            {Math.ceil(remaining / 1000)}
            <small>{secondsLabel}</small>
          </span>
          <Button onClick={undo}>{undoLabel}</Button>
          <i style={{ scale: `${Math.max(0, remaining / (windowSeconds * 1000))} 1` }} />
        </div>
      )}
    </CardFrame>
  )
}
