import { isRecord, jsonOf } from '../base/json/json'

/**
 * The JSON object that a command-line tool printed, also when other text comes with it, such as the banner of an older
 * release. Null when there is none, or only a part of one.
 */
export function extractJsonObject(output: unknown): Record<string, unknown> | null {
  const text = String(output ?? '')
  const whole = jsonOf(text.trim())
  if (whole !== undefined) return isRecord(whole) ? whole : null
  // Printed JSON opens its outer object at the start of a line and indents the inner ones.
  for (const { index: start } of text.matchAll(/(?<![^\n])\{/g)) {
    const end = strayClosingBracket(text, start + 1, /[{}]/)
    const found = end < 0 ? undefined : jsonOf(text.slice(start, end + 1))
    // A later one that nothing opened belongs to a document whose beginning was cut off.
    if (isRecord(found) && strayClosingBracket(text, end + 1, /[{}[\]]/) < 0) return found
  }
  return null
}

/** The object or list with which an output ends, after any lines of warning. Null when there is none. */
export function parseJsonOut(output: string): unknown {
  for (const { index } of output.matchAll(/^[ \t]*[[{]/gm)) {
    const found = jsonOf(output.slice(index))
    if (found !== undefined) return found
  }
  return null
}

/** The first bracket that closes one opened before `from`; -1 when there is none. Those inside strings don't count. */
function strayClosingBracket(text: string, from: number, brackets: RegExp): number {
  const token = new RegExp(`"(?:[^"\\\\]+|\\\\.)*"?|${brackets.source}`, 'gs')
  token.lastIndex = from
  let open = 0
  for (let match = token.exec(text); match; match = token.exec(text)) {
    if (match[0] === '{' || match[0] === '[') open++
    else if (!match[0].startsWith('"') && --open < 0) return match.index
  }
  return -1
}
