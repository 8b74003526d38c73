import { useWorkbench } from '../frame'
import { useMoment } from '../ui'

const COPIED_MS = 2000

/** For a panel's copy buttons: only the one that was pressed last reads "Copied", for a moment. */
export function useCopy() {
  const { bridge } = useWorkbench()
  const [copiedKey, showCopied] = useMoment<string>(COPIED_MS)
  return {
    copiedKey,
    async copy(key: string, text: string): Promise<void> {
      // When it fails, the button goes on offering to copy.
      if (await bridge.copyText(text).catch(() => false)) showCopied(key)
    },
  }
}
