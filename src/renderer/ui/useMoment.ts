import { useCallback, useEffect, useState } from 'react'

/** A value that goes away by itself, as "Copied" does. Showing it again starts its time anew. */
export function useMoment<Value>(ms: number): [shown: Value | undefined, show: (value: Value) => void] {
  const [moment, setMoment] = useState<{ value: Value }>()
  useEffect(() => {
    if (!moment) return
    const over = setTimeout(() => setMoment(undefined), ms)
    return () => clearTimeout(over)
  }, [moment, ms])
  return [moment?.value, useCallback(value => setMoment({ value }), [])]
}
