import { Check, Copy } from 'lucide-react'
import { useWorkbench } from '../../frame'
import { IconButton, useMoment } from '../../ui'

const COPIED_MS = 1200

interface CopyButtonProps {
  label: string
  text: string
}

export function CopyButton({ label, text }: CopyButtonProps) {
  // The page itself is refused the clipboard.
  const { bridge } = useWorkbench()
  const [isCopied, setIsCopied] = useMoment<boolean>(COPIED_MS)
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
