import type { CSSProperties } from 'react'
import { CardFrame, type FrameProps } from './CardFrame'
import './table.css'
import { useOwnOr } from './useOwnOr'

export interface RecordsTableProps extends FrameProps {
  ariaLabel?: string
  columns: string[]
  rows: { id: string; cells: string[] }[]
  selectedIDs?: string[]
  onSelectionChange?: (ids: string[]) => void
}

export function RecordsTable({
  ariaLabel = 'Records',
  columns,
  rows,
  selectedIDs,
  onSelectionChange,
  ...frame
}: RecordsTableProps) {
  const [selected, setSelected] = useOwnOr(selectedIDs, [], onSelectionChange)
  return (
    <CardFrame {...frame}>
      <div className="ui-kit-table" style={{ '--columns': columns.length || 3 } as CSSProperties}>
        <div className="ui-kit-table-row ui-kit-table-head" aria-hidden="true">
          {columns.map(column => (
            <span key={column}>{column}</span>
          ))}
        </div>
        <ul aria-label={ariaLabel}>
          {rows.map(({ id, cells }) => {
            const isSelected = selected.includes(id)
            return (
              <li key={id}>
                <button
                  type="button"
                  className="ui-kit-table-row"
                  aria-label={`${isSelected ? 'Deselect' : 'Select'} ${cells.join(', ')}`}
                  aria-pressed={isSelected}
                  onClick={() =>
                    setSelected(isSelected ? selected.filter(other => other !== id) : [...selected, id])
                  }
                >
                  {cells.map((cell, at) => (
                    // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its column
                    <span key={at}>{cell}</span>
                  ))}
                </button>
              </li>
            )
          })}
        </ul>
      </div>
    </CardFrame>
  )
}
