import { type RefObject, useLayoutEffect } from 'react'
import { useStableCallback } from './useStableCallback'

/**
 * For a field that saves its text once the person leaves it. A key such as Ctrl+T can close the whole screen around the
 * field, which then loses the focus without an event.
 */
export function useLeftByKey<Field extends HTMLElement>(
  field: RefObject<Field | null>,
  leave: (field: Field) => void,
): void {
  const leaveAtEnd = useStableCallback(leave)
  useLayoutEffect(
    () => () => {
      const { current } = field
      if (current && document.activeElement === current) leaveAtEnd(current)
    },
    [field, leaveAtEnd],
  )
}
