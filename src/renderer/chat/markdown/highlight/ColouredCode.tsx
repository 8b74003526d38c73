import { useMemo } from 'react'
import './colouredCode.css'
import { useHighlighted } from './useHighlighted'

/** Plain until its colours have come. The language is empty where nobody names one. */
export function ColouredCode({ code, language }: { code: string; language: string }) {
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
    <code className="chat-coloured-code">
      {coloured}
      {code.slice(colouredLength)}
    </code>
  )
}
