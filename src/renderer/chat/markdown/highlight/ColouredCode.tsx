import { memo, useMemo } from 'react'
import './colouredCode.css'
import { codePieces } from './codePieces'
import type { Token } from './tokens'
import { useHighlighted } from './useHighlighted'

/** Plain until its colours have come. The language is empty where nobody names one. */
export function ColouredCode({ code, language }: { code: string; language: string }) {
  const tokens = useHighlighted(code, language.toLowerCase())
  const pieces = useMemo(() => codePieces(code, tokens), [code, tokens])
  return (
    <code className="chat-coloured-code">
      {pieces.map((piece, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: code only grows at its end
        <Piece key={at} tokens={piece} />
      ))}
    </code>
  )
}

/** A stretch of lines with a box of its own: while long code grows, only the last of them is drawn anew. */
const Piece = memo(
  ({ tokens }: { tokens: readonly Token[] }) => (
    <span>
      {tokens.map(({ text, kind }, at) =>
        kind ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: a token is its place
          <span key={at} data-kind={kind}>
            {text}
          </span>
        ) : (
          text
        ),
      )}
    </span>
  ),
  ({ tokens: before }, { tokens: after }) =>
    before.length === after.length &&
    before.every(({ text, kind }, at) => text === after[at]!.text && kind === after[at]!.kind),
)
