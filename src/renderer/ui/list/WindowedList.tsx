import { ArrowDown } from 'lucide-react'
import { type ReactNode, useLayoutEffect, useReducer, useRef, useState } from 'react'
import { IconButton } from '../IconButton'
import { createListReader, type ListReaderNeeds } from './listReader'
import './windowedList.css'
import { sumOf } from './rowWindow'

export interface WindowedListProps<Item> extends ListReaderNeeds<Item> {
  /** What it lists, for a screen reader. */
  label: string
  items: readonly Item[]
  /** The name by which the look knows the rows' column. */
  part?: string
  /** What it is for a screen reader, where it stands in a table. */
  role?: 'rowgroup'
  /** Above the first row. */
  header?: ReactNode
  /** A row is drawn anew only when what this answers has changed. */
  renderRow: (item: Item, index: number) => ReactNode
}

/** A list of any length, with rows of any height. It fills the rest of a flex column, and scrolls in there. */
export function WindowedList<Item>({
  label,
  items,
  part,
  role,
  header,
  renderRow,
  ...needs
}: WindowedListProps<Item>) {
  const [, draw] = useReducer((drawings: number) => drawings + 1, 0)
  const [reader] = useState(() => createListReader(items, needs, draw))
  const scroller = useRef<HTMLDivElement>(null)
  const spaceAbove = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => reader.begin(scroller.current!, spaceAbove.current!), [reader])
  useLayoutEffect(() => reader.update(items), [reader, items])

  const { rows, isAway } = reader.viewOf(items)
  const heights = reader.heightsOf(items)
  return (
    <div className="ui-list" data-at-end={!isAway || undefined}>
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles take a label */}
      <div
        ref={scroller}
        className="ui-list-scroller"
        role={role ?? (needs.leadsToEnd ? 'log' : 'group')}
        // Words that stream in, and rows that come because the person scrolls, are no news to read out.
        aria-live={needs.leadsToEnd && 'off'}
        aria-label={label}
      >
        {header}
        <div ref={spaceAbove} className="ui-list-space" style={{ height: sumOf(heights, 0, rows.from) }} />
        <div data-part={part}>
          {items.slice(rows.from, rows.to).map((item, at) => (
            <div key={needs.idOf(item)} ref={reader.watchRow} data-row={needs.idOf(item)}>
              {renderRow(item, rows.from + at)}
            </div>
          ))}
        </div>
        <div className="ui-list-space" style={{ height: sumOf(heights, rows.to, items.length) }} />
      </div>
      {isAway && (
        <IconButton
          className="ui-list-end"
          label="Jump to latest"
          icon={<ArrowDown />}
          tooltipSide="left"
          onClick={reader.goToEnd}
        />
      )}
    </div>
  )
}
