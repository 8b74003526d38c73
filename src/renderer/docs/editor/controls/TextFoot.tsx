import { type RefObject, useRef } from 'react'
import { Button, useMoment } from '../../../ui'

const NOTE_MS = 5000

/**
 * At the foot of the text: a short note for a moment, and the keyboard's way out. Tab belongs to the text, or one slip would
 * press whatever control comes next in it. So Escape leads to a button behind the text, from which Tab goes on as anywhere.
 */
export function useTextFoot(text: RefObject<HTMLElement | null>) {
  const button = useRef<HTMLButtonElement>(null)
  /** The text, or a cell in it. */
  const left = useRef<HTMLElement>(null)
  const [note, tell] = useMoment<string>(NOTE_MS)

  function leaveText() {
    left.current = document.activeElement as HTMLElement
    button.current!.focus()
  }

  function goBack() {
    const target = left.current?.isConnected ? left.current : text.current!
    target.focus({ preventScroll: true })
  }

  return {
    tell,
    leaveText,
    textFoot: (
      <div className="docs-text-foot">
        <span role="status">{note}</span>
        <Button ref={button} onClick={goBack}>
          Back to the text
        </Button>
      </div>
    ),
  }
}
