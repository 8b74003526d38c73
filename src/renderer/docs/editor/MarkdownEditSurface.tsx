import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useStableCallback } from '../../ui'
import { DataEditor } from './blocks/dataEditor/DataEditor'
import { BlockGrip } from './controls/BlockGrip'
import { SelectionBar } from './controls/SelectionBar'
import { SlashMenu } from './controls/SlashMenu'
import { useTextFoot } from './controls/TextFoot'
import { useTextPrompt } from './controls/TextPrompt'
import type { DraftHistory } from './draftHistory'
import { caretToStart } from './editing/caret'
import { type GivenHost, openSurface, type Surface } from './surface'
import './prose.css'

interface Props extends GivenHost {
  history: DraftHistory
  autoFocus: boolean
}

/** React draws the empty root and what floats around it. The blocks inside are the surface's own. */
export function MarkdownEditSurface({ history, autoFocus, ...host }: Props) {
  const root = useRef<HTMLDivElement>(null)
  const [surface, setSurface] = useState<Surface>()
  const { askForText, textPrompt } = useTextPrompt()
  const { tell, leaveText, textFoot } = useTextFoot(root)
  const currentHost = useStableCallback(() => ({ ...host, askForText, leaveText, tell }))

  useLayoutEffect(() => {
    const opened = openSurface(root.current!, history, currentHost)
    setSurface(opened)
    return opened.close
  }, [history, currentHost])

  useEffect(() => {
    const first = autoFocus && surface?.root.querySelector(':scope > :not([contenteditable="false"])')
    if (first) caretToStart(first)
  }, [autoFocus, surface])

  return (
    <div className="docs-editor-page">
      {/* biome-ignore lint/a11y/useSemanticElements: a text area holds no formatted text */}
      <div
        ref={root}
        className="docs-prose docs-editor-surface"
        role="textbox"
        aria-multiline
        aria-label="Document"
        aria-description="Escape leaves the text"
        tabIndex={0}
        contentEditable
      />
      {textFoot}
      {surface && (
        <>
          <BlockGrip surface={surface} />
          <SlashMenu surface={surface} />
          <SelectionBar surface={surface} />
          <DataEditor surface={surface} />
        </>
      )}
      {textPrompt}
    </div>
  )
}
