import { type RefObject, useEffect } from 'react'

/** Whoever begins to type while nothing has the focus, as after selecting some text, writes here. */
export function useTypingAnywhere(box: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const take = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) => {
      const isCharacter = key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey
      if (isCharacter && document.activeElement === document.body) box.current?.focus()
    }
    window.addEventListener('keydown', take)
    return () => window.removeEventListener('keydown', take)
  }, [box])
}
