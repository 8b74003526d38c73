export interface FencedCode {
  code: string
  /** As the text names it; empty where it names none. */
  language: string
}

/**
 * A block of markdown that is nothing but code, finished or not. Long code is read so for each piece that comes, which
 * costs markdown's own reader too much. What is rare (an indented or quoted fence, words behind the language) is left to it.
 */
export function fencedCode(block: string): FencedCode | null {
  const [opening, fence, language] = /^(`{3,}|~{3,})([\w+#.-]*)[ \t]*(?:\n|$)/.exec(block) ?? []
  if (opening === undefined || block.includes('\r')) return null
  const text = block.slice(opening.length).trimEnd()
  const lastLine = text.slice(text.lastIndexOf('\n') + 1)
  const isClosed = lastLine.startsWith(fence!) && lastLine === fence![0]!.repeat(lastLine.length)
  const code = isClosed ? text.slice(0, -lastLine.length) : block.slice(opening.length)
  return { code: code.replace(/\n$/, ''), language: language! }
}
