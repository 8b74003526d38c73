import { useEffect, useState } from 'react'
import { useWorkbench } from '../frame'

const COPIED_MS = 2000

/** For a panel's copy buttons: only the one that was pressed last reads "Copied", for a moment. */
export function useCopy() {
  const { bridge } = useWorkbench()
  const [copied, setCopied] = useState<{ key: string }>()
  useEffect(() => {
    if (!copied) return
    const over = setTimeout(() => setCopied(undefined), COPIED_MS)
    return () => clearTimeout(over)
  }, [copied])
  return {
    copiedKey: copied?.key,
    async copy(key: string, text: string): Promise<void> {
      // When it fails, the button goes on offering to copy.
      if (await bridge.copyText(text).catch(() => false)) setCopied({ key })
    },
  }
}
