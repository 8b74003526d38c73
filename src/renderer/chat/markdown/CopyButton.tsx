import { Check, Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useWorkbench } from '../../frame'
import { IconButton } from '../../ui'

const COPIED_MS = 1200

interface CopyButtonProps {
  label: string
  text: string
}

export function CopyButton({ label, text }: CopyButtonProps) {
  // The page itself is refused the clipboard.
  const { bridge } = useWorkbench()
  const [isCopied, setIsCopied] = useState(false)
  useEffect(() => {
    if (!isCopied) return
    const over = setTimeout(() => setIsCopied(false), COPIED_MS)
    return () => clearTimeout(over)
  }, [isCopied])
  return (
    <IconButton
      size="small"
      label={isCopied ? 'Copied' : label}
      icon={isCopied ? <Check /> : <Copy />}
      // When it fails, the button goes on offering to copy.
      onClick={async () => setIsCopied(await bridge.copyText(text).catch(() => false))}
    />
  )
}
