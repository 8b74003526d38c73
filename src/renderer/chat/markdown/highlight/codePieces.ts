import type { Token } from './tokens'

const LINES = 50

/** Cuts code after every so many lines. Where its colours haven't come, a piece is plain text. */
export function codePieces(code: string, tokens: readonly Token[]): Token[][] {
  const pieces: Token[][] = [[]]
  let lines = 0
  let length = 0

  function add({ text, kind }: Token): void {
    length += text.length
    let start = 0
    for (let end = text.indexOf('\n') + 1; end > 0; end = text.indexOf('\n', end) + 1) {
      if (++lines % LINES > 0) continue
      pieces.at(-1)!.push({ text: text.slice(start, end), kind })
      pieces.push([])
      start = end
    }
    if (start < text.length) pieces.at(-1)!.push({ text: text.slice(start), kind })
  }

  tokens.forEach(add)
  add({ text: code.slice(length) })
  return pieces
}
