import { type RefObject, useEffect } from 'react'
import { writesCharacter } from './writesCharacter'

/** Moves the focus to `box` when the person types where letters mean nothing, as after selecting text. */
export function useTypingAnywhere(box: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const take = (event: KeyboardEvent) => {
      // The space bar scrolls, or presses.
      if (!writesCharacter(event) || event.key === ' ') return
      // A dialog loses the focus when its button is disabled, and nobody means the chat behind it.
      const isCovered = box.current?.closest('[aria-hidden="true"]')
      if (!isCovered && document.activeElement?.matches('body, nav button')) box.current?.focus()
    }
    window.addEventListener('keydown', take)
    return () => window.removeEventListener('keydown', take)
  }, [box])
}
