import { Search } from 'lucide-react'
import { Fragment, type KeyboardEvent, type ReactNode, useEffect, useId, useState } from 'react'
import { KeyCap } from './KeyCap'
import './searchList.css'

export interface SearchListEntry {
  id: string
  label: string
  /** Stands as a heading above the first of a run of entries. */
  group?: string
  icon?: ReactNode
  /** At the end of the line. */
  detail?: string
  /** A sign at the end of the row. */
  mark?: ReactNode
  /** A second line. */
  excerpt?: ReactNode
  chip?: string
  shortcut?: string
  run: () => void
}

export interface SearchListProps {
  /** What it lists. */
  label: string
  placeholder: string
  /** Before the field, in place of the magnifier. */
  lead?: ReactNode
  /** The choice keeps its place in the list while the entries change, and the arrows go round. */
  byPlace?: boolean
  query: string
  onQueryChange: (query: string) => void
  entries: readonly SearchListEntry[]
  /** Below the entries: that there are none, that more are being looked for, what went wrong. */
  note?: ReactNode
}

/** A field with a list below it. The focus stays in the field while the arrows move through the list. */
export function SearchList(props: SearchListProps) {
  const { label, placeholder, lead = <Search />, byPlace, query, onQueryChange, entries, note } = props
  const listId = useId()
  // Otherwise by id, so that entries which arrive late don't move the choice from under the Enter key.
  const [chosen, setChosen] = useState<{ id?: string; at: number }>({ at: 0 })
  const last = entries.length - 1
  const active = Math.max(
    0,
    byPlace ? Math.min(chosen.at, last) : entries.findIndex(({ id }) => id === chosen.id),
  )
  const choose = (at: number) => setChosen({ id: entries[at]?.id, at })
  const activeOption = `${listId}-${active}`
  // biome-ignore lint/correctness/useExhaustiveDependencies: another query brings another list
  useEffect(() => {
    document.getElementById(activeOption)?.scrollIntoView({ block: 'nearest' })
  }, [activeOption, query])

  function onKeyDown(event: KeyboardEvent): void {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter') entries[active]?.run()
    else if (event.key === 'ArrowDown') choose(active < last ? active + 1 : byPlace ? 0 : active)
    else if (event.key === 'ArrowUp') choose(active === 0 && byPlace ? Math.max(0, last) : active - 1)
    else return
    event.preventDefault()
  }

  return (
    <div className="ui-search-list">
      <div className="ui-search-head">
        {lead}
        <input
          role="combobox"
          aria-label={placeholder}
          aria-expanded
          aria-controls={listId}
          aria-activedescendant={entries.length > 0 ? activeOption : undefined}
          placeholder={placeholder}
          spellCheck={false}
          value={query}
          onKeyDown={onKeyDown}
          onChange={({ target }) => {
            setChosen({ at: active })
            onQueryChange(target.value)
          }}
        />
      </div>
      <div id={listId} role="listbox" aria-label={label} tabIndex={-1} hidden={entries.length === 0}>
        {entries.map(({ id, label, group, icon, detail, mark, excerpt, chip, shortcut, run }, at) => (
          <Fragment key={id}>
            {group && group !== entries[at - 1]?.group && <div className="ui-search-group">{group}</div>}
            <button
              type="button"
              id={`${listId}-${at}`}
              role="option"
              aria-selected={at === active}
              data-active={at === active || undefined}
              tabIndex={-1}
              onPointerMove={() => choose(at)}
              onClick={run}
            >
              {icon}
              <span className="ui-search-words">
                <span>{label}</span>
                {excerpt && <small>{excerpt}</small>}
              </span>
              {detail && <span className="ui-search-detail">{detail}</span>}
              {chip && <span className="ui-search-chip">{chip}</span>}
              {shortcut && <KeyCap>{shortcut}</KeyCap>}
              {mark}
            </button>
          </Fragment>
        ))}
      </div>
      {note && <p role="status">{note}</p>}
    </div>
  )
}
