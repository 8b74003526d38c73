/** A stretch of code in one colour. Without a kind it is drawn like plain text. */
export interface Token {
  text: string
  /** The highlighter's word for what it is, such as "string". */
  kind?: string
}

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', '#x27': "'" }

/** Reads the highlighter's markup, which is nothing but spans around escaped text. The innermost span gives the colour. */
export function tokensOf(markup: string): Token[] {
  const tokens: Token[] = []
  const open: string[] = []
  for (const [piece, kind] of markup.matchAll(/<span class="hljs-([\w-]+)[^>]*>|<\/span>|<[^>]*>|[^<]+/g)) {
    if (kind) open.push(kind)
    else if (piece === '</span>') open.pop()
    else if (piece.startsWith('<')) open.push('')
    else {
      const text = piece.replace(/&(amp|lt|gt|quot|#x27);/g, (_, name: string) => ENTITIES[name]!)
      tokens.push({ text, ...(open.at(-1) && { kind: open.at(-1) }) })
    }
  }
  return tokens
}
