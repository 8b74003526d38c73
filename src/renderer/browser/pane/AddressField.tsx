import { type KeyboardEvent, type ReactNode, useId, useLayoutEffect, useState } from 'react'
import { useStore } from 'zustand'
import { isFocusFree } from '../../ui/isFocusFree'
import { GlobeIcon } from '../browserIcons'
import { shortAddress, suggestionsFor } from '../model/addresses'
import type { Pane } from '../model/pane'
import { useWantedFocus } from './useWantedFocus'

export interface AddressFieldProps {
  pane: Pane
  tabId?: number
  url: string
  /** Buttons at the field's end. */
  children: ReactNode
}

export function AddressField({ pane, tabId, url, children }: AddressFieldProps) {
  const field = useWantedFocus(pane.browser, 'address')
  const listId = useId()
  const { bookmarks, sites, history, typed } = useStore(pane.state)
  const [isSuggesting, setIsSuggesting] = useState(false)
  const [selectedSuggestion, setSelectedSuggestion] = useState(-1)
  const suggestions =
    isSuggesting && typed ? suggestionsFor(typed.text, [...bookmarks, ...sites, ...history]) : []

  // A new address replaces typed text only when the field isn't focused.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab or page has come
  useLayoutEffect(() => {
    if (document.activeElement !== field.current || !document.hasFocus()) pane.forgetTyped()
  }, [tabId, url])

  // A restored tab's address may arrive after the focus. It is selected, so that typing replaces it.
  const unedited = !typed && url
  useLayoutEffect(() => {
    if (unedited && document.activeElement === field.current) field.current?.select()
  }, [unedited, field])

  /** Moves the focus to the pane, so that the next keys still go to the browser. */
  const leave = () => field.current?.closest<HTMLElement>('[data-browser-view]')?.focus()

  async function go(text: string): Promise<void> {
    if (!text.trim()) return
    leave()
    if (!(await pane.go(text)) && isFocusFree()) field.current?.focus()
  }

  function takeKey(event: KeyboardEvent): void {
    if (event.nativeEvent.isComposing) return
    const { key } = event
    const count = suggestions.length
    if (key === 'Enter') void go(suggestions[selectedSuggestion]?.url ?? typed?.text ?? url)
    else if (key === 'Escape') {
      pane.forgetTyped()
      leave()
    } else if (key === 'ArrowDown' && count > 0) setSelectedSuggestion((selectedSuggestion + 1) % count)
    else if (key === 'ArrowUp' && count > 0)
      setSelectedSuggestion((selectedSuggestion > 0 ? selectedSuggestion : count) - 1)
    else return
    event.preventDefault()
  }

  return (
    <div className="browser-address">
      <input
        ref={field}
        data-browser-address={typed?.at ?? 0}
        role="combobox"
        aria-label="Address"
        aria-autocomplete="list"
        aria-expanded={suggestions.length > 0}
        aria-controls={listId}
        aria-activedescendant={suggestions[selectedSuggestion] && `${listId}-${selectedSuggestion}`}
        placeholder="Search or enter an address"
        spellCheck={false}
        autoComplete="off"
        value={typed?.text ?? url}
        onChange={({ target }) => {
          pane.type(target.value)
          setIsSuggesting(true)
          setSelectedSuggestion(-1)
        }}
        onFocus={({ target }) => {
          if (!typed) target.select()
          pane.refresh()
        }}
        onBlur={() => setIsSuggesting(false)}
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
              // On `mousedown`, before the field loses the focus and the list closes.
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
