import { useEffect, useRef } from 'react'
import { type Move, READY } from './model/moves'
import './moveList.css'

export interface MoveListProps {
  moves: readonly Move[]
  selected: number
  /** The labels of the running moves. */
  inFlight: readonly string[]
  onSelect: (index: number) => void
  onChoose: (move: Move, index: number) => void
}

export function MoveList({ moves, inFlight, onSelect, onChoose, ...props }: MoveListProps) {
  const list = useRef<HTMLOListElement>(null)
  const selected = Math.min(props.selected, moves.length - 1)
  useEffect(() => {
    if (selected > 0) list.current?.children[selected]?.scrollIntoView({ block: 'nearest' })
    else list.current?.scrollTo(0, 0)
  }, [selected])

  if (moves.length === 0) return null
  return (
    <ol ref={list} className="orb-stage-moves" aria-label="Next moves">
      {moves.map((move, index) => (
        <li key={move.id}>
          <button
            type="button"
            aria-current={index === selected || undefined}
            data-ready={move.id.startsWith(READY) || undefined}
            onPointerMove={() => onSelect(index)}
            onFocus={() => onSelect(index)}
            onClick={() => onChoose(move, index)}
          >
            <kbd>{index + 1}</kbd>
            <span>
              {move.label}
              {move.reason && <small>{move.reason}</small>}
            </span>
            <em>{inFlight.includes(move.label) ? 'working' : move.side}</em>
          </button>
        </li>
      ))}
    </ol>
  )
}
