import { ChevronDown, ChevronUp, Search, X } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import type { BrowserTab } from '../../../types'
import { IconButton } from '../../ui'
import type { Pane } from '../model/pane'
import { useWantedFocus } from './useWantedFocus'

export function FindBar({ pane, tab }: { pane: Pane; tab: BrowserTab }) {
  const field = useWantedFocus(pane.browser, 'find')
  const [text, setText] = useState(tab.findText ?? '')
  const result = text ? tab.findResult : null
  const step = (forward: boolean) => pane.find(text, { forward, findNext: true })

  function takeKey(event: KeyboardEvent): void {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter') step(!event.shiftKey)
    else if (event.key === 'Escape') pane.closeFind()
    else return
    event.preventDefault()
  }

  return (
    <search className="browser-bar">
      <Search />
      <input
        ref={field}
        aria-label="Find in page"
        placeholder="Find in page"
        spellCheck={false}
        value={text}
        onChange={({ target }) => {
          setText(target.value)
          pane.find(target.value)
        }}
        onKeyDown={takeKey}
      />
      <output>
        {result && (result.matches > 0 ? `${result.ordinal} of ${result.matches}` : 'No matches')}
      </output>
      <IconButton
        size="small"
        label="Previous match"
        icon={<ChevronUp />}
        disabled={!text}
        onClick={() => step(false)}
      />
      <IconButton
        size="small"
        label="Next match"
        icon={<ChevronDown />}
        disabled={!text}
        onClick={() => step(true)}
      />
      <IconButton size="small" label="Close find" icon={<X />} onClick={pane.closeFind} />
    </search>
  )
}
