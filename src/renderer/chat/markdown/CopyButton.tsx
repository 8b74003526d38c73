import { Check, Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { IconButton } from '../../ui'

const COPIED_MS = 1200

interface CopyButtonProps {
  label: string
  text: string
}

export function CopyButton({ label, text }: CopyButtonProps) {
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
      onClick={() =>
        navigator.clipboard.writeText(text).then(
          () => setIsCopied(true),
          // The button goes on offering to copy.
          () => {},
        )
      }
    />
  )
}
