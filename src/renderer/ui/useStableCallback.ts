import { useCallback, useLayoutEffect, useRef } from 'react'

/** A function that stays the same for the life of the component and always does what the latest one does. */
export function useStableCallback<Args extends unknown[], Result>(
  callback: (...args: Args) => Result,
): (...args: Args) => Result {
  const latest = useRef(callback)
  useLayoutEffect(() => {
    latest.current = callback
  })
  return useCallback((...args) => latest.current(...args), [])
}
