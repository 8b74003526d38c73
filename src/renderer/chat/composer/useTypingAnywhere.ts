import { type RefObject, useEffect } from 'react'
import { writesCharacter } from './writesCharacter'

/** Whoever begins to type while nothing has the focus, as after selecting some text, writes here. */
export function useTypingAnywhere(box: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const take = (event: KeyboardEvent) => {
      // The space bar scrolls.
      const isMeantForText = writesCharacter(event) && event.key !== ' '
      if (isMeantForText && document.activeElement === document.body) box.current?.focus()
    }
    window.addEventListener('keydown', take)
    return () => window.removeEventListener('keydown', take)
  }, [box])
}
