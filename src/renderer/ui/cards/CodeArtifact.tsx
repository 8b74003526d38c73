import { Button } from '../Button'
import { useMoment } from '../useMoment'
import { CardFrame, type FrameProps } from './CardFrame'
import './codeArtifact.css'

export interface CodeArtifactProps extends FrameProps {
  filename: string
  language: string
  code: string
  /** The bridge's: a page itself is refused the clipboard. */
  copyText: (text: string) => Promise<boolean>
  onCopy?: (code: string) => void
}

const COPIED_MS = 1200

export function CodeArtifact({ filename, language, code, copyText, onCopy, ...frame }: CodeArtifactProps) {
  const [isCopied, setIsCopied] = useMoment<boolean>(COPIED_MS)

  async function copy() {
    // When it fails, the button goes on saying "Copy".
    if (!(await copyText(code).catch(() => false))) return
    setIsCopied(true)
    onCopy?.(code)
  }

  return (
    <CardFrame {...frame}>
      <header className="ui-kit-row">
        <strong>{filename}</strong>
        <span className="ui-kit-grow ui-kit-quiet">{language}</span>
        <Button size="small" look="quiet" onClick={copy}>
          {isCopied ? 'Copied' : 'Copy'}
        </Button>
      </header>
      <pre className="ui-kit-code">
        {code.split('\n').map((line, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a line is its number
          <code key={at}>{line}</code>
        ))}
      </pre>
    </CardFrame>
  )
}
