import { useEffect, useState } from 'react'

const SHOWN_MS = 6000

/** One line that the person should know of just now. It goes away by itself. */
export function useNotice(): [notice: string, tell: (notice: string) => void] {
  const [notice, setNotice] = useState('')
  useEffect(() => {
    if (!notice) return
    const over = setTimeout(() => setNotice(''), SHOWN_MS)
    return () => clearTimeout(over)
  }, [notice])
  return [notice, setNotice]
}
