import { useState } from 'react'

/** Lets single rows replay their entry: `settle(id)` starts it, and the row carries `data-settle={settled(id)}`. */
export function useSettle() {
  const [turns, setTurns] = useState<Record<string, number>>({})
  return {
    settle: (id: string) => setTurns(before => ({ ...before, [id]: (before[id] ?? 0) + 1 })),
    settled: (id: string) => (turns[id] ? (turns[id] % 2 ? 'odd' : 'even') : undefined),
  }
}
