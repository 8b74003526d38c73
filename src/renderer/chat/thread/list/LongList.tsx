import { ArrowDown } from 'lucide-react'
import { type ReactNode, useLayoutEffect, useReducer, useRef, useState } from 'react'
import { IconButton } from '../../../ui'
import { createListReader, type ListReaderNeeds } from './listReader'
import './longList.css'
import { sumOf } from './rowWindow'

export interface LongListProps<Item> extends ListReaderNeeds<Item> {
  /** What it lists, for a screen reader. */
  label: string
  items: readonly Item[]
  /** Above the first row. */
  header?: ReactNode
  /** A row is drawn anew only when what this answers has changed. */
  renderRow: (item: Item, place: number) => ReactNode
}

/** A list that is read from its end, of any length and with rows of any height. */
export function LongList<Item>({ label, items, header, renderRow, ...needs }: LongListProps<Item>) {
  const [, draw] = useReducer((drawings: number) => drawings + 1, 0)
  const [reader] = useState(() => createListReader(items, needs, draw))
  const scroller = useRef<HTMLDivElement>(null)
  const spaceAbove = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => reader.begin(scroller.current!, spaceAbove.current!), [reader])
  useLayoutEffect(() => reader.update(items), [reader, items])

  const { rows, isAway } = reader.viewOf(items)
  const heights = reader.heightsOf(items)
  return (
    <div className="long-list">
      <div ref={scroller} className="long-list-scroller" role="log" aria-label={label}>
        {header}
        <div ref={spaceAbove} className="long-list-space" style={{ height: sumOf(heights, 0, rows.from) }} />
        <div data-part="agent-chat">
          {items.slice(rows.from, rows.to).map((item, at) => (
            <div key={needs.idOf(item)} ref={reader.watchRow} data-row={needs.idOf(item)}>
              {renderRow(item, rows.from + at)}
            </div>
          ))}
        </div>
        <div className="long-list-space" style={{ height: sumOf(heights, rows.to, items.length) }} />
      </div>
      {isAway && (
        <IconButton
          className="long-list-end"
          label="Jump to latest"
          icon={<ArrowDown />}
          tooltipSide="left"
          onClick={reader.goToEnd}
        />
      )}
    </div>
  )
}
