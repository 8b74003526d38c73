import { ArrowDown } from 'lucide-react'
import type { ReactNode } from 'react'
import { IconButton } from '../../../ui'
import './longList.css'
import { type LongListRows, useLongList } from './useLongList'

export interface LongListProps<Item> extends LongListRows<Item> {
  /** What it lists, for a screen reader. */
  label: string
  /** Above the first row. */
  header?: ReactNode
  /** A row is drawn anew only when what this answers has changed. */
  renderRow: (item: Item, place: number) => ReactNode
}

/** A list that is read from its end, of any length and with rows of any height. */
export function LongList<Item>({ label, header, renderRow, ...rows }: LongListProps<Item>) {
  const { items, idOf } = rows
  const list = useLongList(rows)
  const { from, to } = list.shown
  return (
    <div className="long-list">
      <div
        ref={list.scroller}
        className="long-list-scroller"
        role="log"
        aria-label={label}
        onScroll={list.look}
      >
        {header}
        <div ref={list.spaceAbove} style={{ height: list.heightAbove }} />
        <div className="long-list-rows" data-part="agent-chat">
          {items.slice(from, to).map((item, at) => (
            <div key={idOf(item)} ref={list.watchSize} data-row={idOf(item)}>
              {renderRow(item, from + at)}
            </div>
          ))}
        </div>
        <div style={{ height: list.heightBelow }} />
      </div>
      {list.isAway && (
        <IconButton
          className="long-list-end"
          label="Jump to latest"
          icon={<ArrowDown />}
          tooltipSide="left"
          onClick={list.goToEnd}
        />
      )}
    </div>
  )
}
