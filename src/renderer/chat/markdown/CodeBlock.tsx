import { useMemo } from 'react'
import { CopyButton } from './CopyButton'
import './codeBlock.css'
import { useHighlighted } from './highlight/useHighlighted'

interface CodeBlockProps {
  code: string
  /** As the text names it; empty where it names none. */
  language: string
}

export function CodeBlock({ code, language }: CodeBlockProps) {
  const tokens = useHighlighted(code, language.toLowerCase())
  const coloured = useMemo(
    () =>
      tokens.map(({ text, kind }, at) =>
        kind ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: a token is its place
          <span key={at} data-kind={kind}>
            {text}
          </span>
        ) : (
          text
        ),
      ),
    [tokens],
  )
  const colouredLength = useMemo(() => tokens.reduce((length, { text }) => length + text.length, 0), [tokens])
  return (
    <figure className="chat-code-block">
      <figcaption>
        <span>{language}</span>
        <CopyButton label="Copy code" text={code} />
      </figcaption>
      <pre>
        <code>
          {coloured}
          {code.slice(colouredLength)}
        </code>
      </pre>
    </figure>
  )
}
