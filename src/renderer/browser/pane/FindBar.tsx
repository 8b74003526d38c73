import { useState } from 'react'
import type { BrowserTab } from '../../../types'
import { FindBar as FindBarOf } from '../../ui'
import type { Pane } from '../model/pane'
import { useWantedFocus } from './useWantedFocus'

export function FindBar({ pane, tab }: { pane: Pane; tab: BrowserTab }) {
  const field = useWantedFocus(pane.browser, 'find')
  const [text, setText] = useState(tab.findText ?? '')
  return (
    <FindBarOf
      label="Find in page"
      field={field}
      text={text}
      result={tab.findResult}
      onText={typed => {
        setText(typed)
        pane.find(typed)
      }}
      onStep={forward => pane.find(text, { forward, findNext: true })}
      onClose={pane.closeFind}
    />
  )
}
