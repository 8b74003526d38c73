import { type KeyboardEvent, type ReactNode, useId, useLayoutEffect, useState } from 'react'
import { useStore } from 'zustand'
import { GlobeIcon } from '../browserIcons'
import { shortAddress, suggestionsFor } from '../model/addresses'
import type { Pane } from '../model/pane'
import { useWantedFocus } from './useWantedFocus'

export interface AddressFieldProps {
  pane: Pane
  tabId?: number
  url: string
  /** Buttons at its end. */
  children: ReactNode
}

export function AddressField({ pane, tabId, url, children }: AddressFieldProps) {
  const field = useWantedFocus(pane.browser, 'address')
  const listId = useId()
  const { bookmarks, sites, history } = useStore(pane.state)
  /** A page that arrives meanwhile leaves it alone. */
  const [edit, setEdit] = useState<{ text: string; tabId?: number; isSuggesting: boolean }>()
  const [selectedSuggestion, setSelectedSuggestion] = useState(-1)
  const draft = edit && (edit.tabId === undefined || edit.tabId === tabId) ? edit : undefined
  const suggestions = draft?.isSuggesting
    ? suggestionsFor(draft.text, [...bookmarks, ...sites, ...history])
    : []

  // A restored tab's address may come after the focus did. What is typed next still replaces it.
  const unedited = draft ? undefined : url
  useLayoutEffect(() => {
    if (unedited && document.activeElement === field.current) field.current?.select()
  }, [unedited, field])

  /** The keys that follow are still the browser's. */
  function leave(): void {
    setEdit(undefined)
    if (document.hasFocus()) field.current?.closest<HTMLElement>('[data-browser-view]')?.focus()
    else field.current?.blur()
  }

  async function go(text: string): Promise<void> {
    if (!text.trim()) return
    setEdit({ text, tabId, isSuggesting: false })
    if (await pane.go(text)) leave()
  }

  function takeKey(event: KeyboardEvent): void {
    if (event.nativeEvent.isComposing) return
    const { key } = event
    const count = suggestions.length
    if (key === 'Enter') void go(suggestions[selectedSuggestion]?.url ?? draft?.text ?? url)
    else if (key === 'Escape') leave()
    else if (key === 'ArrowDown' && count > 0) setSelectedSuggestion((selectedSuggestion + 1) % count)
    else if (key === 'ArrowUp' && count > 0)
      setSelectedSuggestion((selectedSuggestion > 0 ? selectedSuggestion : count) - 1)
    else return
    event.preventDefault()
  }

  return (
    <div className="browser-address">
      <input
        ref={field}
        role="combobox"
        aria-label="Address"
        aria-autocomplete="list"
        aria-expanded={suggestions.length > 0}
        aria-controls={listId}
        aria-activedescendant={suggestions[selectedSuggestion] && `${listId}-${selectedSuggestion}`}
        placeholder="Search or enter an address"
        spellCheck={false}
        autoComplete="off"
        value={draft?.text ?? url}
        data-sent={draft && !draft.isSuggesting ? '' : undefined}
        onChange={({ target }) => {
          setEdit({ text: target.value, tabId, isSuggesting: true })
          setSelectedSuggestion(-1)
        }}
        onFocus={({ target }) => {
          if (!draft) target.select()
          pane.refresh()
        }}
        onBlur={() => setEdit(undefined)}
        onKeyDown={takeKey}
      />
      {children}
      {suggestions.length > 0 && (
        <div id={listId} role="listbox" className="ui-float browser-suggestions" data-native-page-overlay="">
          {suggestions.map((page, index) => (
            <div
              key={page.url}
              id={`${listId}-${index}`}
              role="option"
              tabIndex={-1}
              aria-selected={index === selectedSuggestion}
              // Before the field loses the focus, and the list with it.
              onMouseDown={event => {
                event.preventDefault()
                void go(page.url)
              }}
            >
              <GlobeIcon />
              {page.title && <span>{page.title}</span>}
              <small>{shortAddress(page.url)}</small>
            </div>
          ))}
        </div>
      )}
    </div>
  )
}
