import type { CSSProperties } from 'react'
import { CardFrame, type FrameProps } from './CardFrame'
import './table.css'

export interface ChangeReviewProps extends FrameProps {
  columns: string[]
  rows: { id: string; cells: string[]; state?: string }[]
}

export const ChangeReview = ({ columns, rows, ...frame }: ChangeReviewProps) => (
  <CardFrame {...frame}>
    <table className="ui-kit-table" style={{ '--columns': columns.length || 3 } as CSSProperties}>
      <thead>
        <tr className="ui-kit-table-row">
          {columns.map(column => (
            <th key={column}>{column}</th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map(({ id, cells, state }) => (
          <tr key={id} className="ui-kit-table-row" data-state={state}>
            {cells.map((cell, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its column
              <td key={at}>{cell}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  </CardFrame>
)
