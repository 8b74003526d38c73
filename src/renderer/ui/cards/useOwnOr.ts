import { useState } from 'react'

/** A value that the parent may hold; when it doesn't, the card does. Either way the parent hears of changes. */
export function useOwnOr<Value>(
  given: Value | undefined,
  initial: Value,
  onChange?: (value: Value) => void,
): [Value, (value: Value) => void] {
  const [own, setOwn] = useState(initial)
  return [
    given ?? own,
    value => {
      if (given === undefined) setOwn(value)
      onChange?.(value)
    },
  ]
}
