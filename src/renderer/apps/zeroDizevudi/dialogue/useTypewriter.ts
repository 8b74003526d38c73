import { useEffect, useState } from 'react'

const STEP_MS = 15
const STEP_LENGTH = 2

/** Reveals a page gradually, and starts over when its text changes. */
export function useTypewriter(page: string) {
  const [typed, setTyped] = useState({ page, length: 0 })
  const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches
  const length = isStill ? page.length : typed.page === page ? typed.length : 0
  const isDone = length >= page.length

  useEffect(() => {
    if (isDone) return
    const type = () =>
      setTyped(before => ({ page, length: (before.page === page ? before.length : 0) + STEP_LENGTH }))
    const timer = setInterval(type, STEP_MS)
    return () => clearInterval(timer)
  }, [page, isDone])

  return { length, isDone, finish: () => setTyped({ page, length: page.length }) }
}
