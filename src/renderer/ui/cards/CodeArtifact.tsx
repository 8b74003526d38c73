import { useEffect, useState } from 'react'
import { Button } from '../Button'
import { CardFrame, type FrameProps } from './CardFrame'
import './codeArtifact.css'

export interface CodeArtifactProps extends FrameProps {
  filename: string
  language: string
  code: string
  onCopy?: (code: string) => void
}

const COPIED_MS = 1200

export function CodeArtifact({ filename, language, code, onCopy, ...frame }: CodeArtifactProps) {
  const [isCopied, setIsCopied] = useState(false)
  useEffect(() => {
    if (!isCopied) return
    const over = setTimeout(() => setIsCopied(false), COPIED_MS)
    return () => clearTimeout(over)
  }, [isCopied])

  async function copy() {
    try {
      await navigator.clipboard?.writeText(code)
      setIsCopied(true)
      onCopy?.(code)
    } catch {
      // The button goes on saying "Copy".
    }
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
