import { Presentation } from 'lucide-react'
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { useWorkbench } from '../../frame'
import { IconButton } from '../../ui'
import { slideIndexAtNode } from '../editor/editing/slides'
import type { HeaderActionProps } from '../overlay/headerAction'
import { MarkdownPresentView } from './MarkdownPresentView'

/** The deck opens at the slide that is being written, and the writer is back at their caret afterwards. */
export function PresentButton({ session, surface }: HeaderActionProps) {
  const { bridge } = useWorkbench()
  const [deck, setDeck] = useState<{ text: string; startAt: number; returnFocus: () => void }>()

  function present() {
    const focused = document.activeElement as HTMLElement | null
    setDeck({
      text: session.latestText(),
      startAt: slideIndexAtNode(surface(), getSelection()!.anchorNode),
      returnFocus: () => focused?.focus({ preventScroll: true }),
    })
  }

  return (
    <>
      <IconButton
        size="small"
        label="Present this doc as a slide deck"
        icon={<Presentation />}
        onMouseDown={event => event.preventDefault()}
        onClick={present}
      />
      {deck && (
        <MarkdownPresentView
          text={deck.text}
          documentPath={session.state.getState().path}
          startAt={deck.startAt}
          bridge={bridge}
          onClose={() => {
            // An open deck holds the focus.
            flushSync(() => setDeck(undefined))
            deck.returnFocus()
          }}
        />
      )}
    </>
  )
}
