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
  /** A second line. */
  excerpt?: ReactNode
  shortcut?: string
  run: () => void
}

export interface SearchListProps {
  /** What it lists. */
  label: string
  placeholder: string
  query: string
  onQueryChange: (query: string) => void
  entries: readonly SearchListEntry[]
  /** Below the entries: that there are none, that more are being looked for, what went wrong. */
  note?: ReactNode
}

/** A field with a list below it. The focus stays in the field while the arrows move through the list. */
export function SearchList({ label, placeholder, query, onQueryChange, entries, note }: SearchListProps) {
  const listId = useId()
  // By id, so that entries which arrive late don't move the choice from under the Enter key.
  const [activeId, setActiveId] = useState<string>()
  const active = Math.max(
    0,
    entries.findIndex(({ id }) => id === activeId),
  )
  const activeOption = `${listId}-${active}`
  // biome-ignore lint/correctness/useExhaustiveDependencies: another query brings another list
  useEffect(() => {
    document.getElementById(activeOption)?.scrollIntoView({ block: 'nearest' })
  }, [activeOption, query])

  function onKeyDown(event: KeyboardEvent): void {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter') entries[active]?.run()
    else if (event.key === 'ArrowDown') setActiveId((entries[active + 1] ?? entries[active])?.id)
    else if (event.key === 'ArrowUp') setActiveId(entries[active - 1]?.id)
    else return
    event.preventDefault()
  }

  return (
    <div className="ui-search-list">
      <header>
        <Search />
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
            setActiveId(undefined)
            onQueryChange(target.value)
          }}
        />
      </header>
      <div id={listId} role="listbox" aria-label={label} tabIndex={-1} hidden={entries.length === 0}>
        {entries.map(({ id, label, group, icon, detail, excerpt, shortcut, run }, at) => (
          <Fragment key={id}>
            {group && group !== entries[at - 1]?.group && <div className="ui-search-group">{group}</div>}
            <button
              type="button"
              id={`${listId}-${at}`}
              role="option"
              aria-selected={at === active}
              tabIndex={-1}
              onPointerMove={() => setActiveId(id)}
              onClick={run}
            >
              {icon}
              <span className="ui-search-words">
                <span>{label}</span>
                {excerpt && <small>{excerpt}</small>}
              </span>
              {detail && <span className="ui-search-detail">{detail}</span>}
              {shortcut && <KeyCap>{shortcut}</KeyCap>}
            </button>
          </Fragment>
        ))}
      </div>
      {note && <p role="status">{note}</p>}
    </div>
  )
}
