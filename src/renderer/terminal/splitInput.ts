import { terminalLimits } from '../../lib/terminal/limits'

/** A long paste in pieces that the main process takes. No character is cut in two. */
export function* splitInput(text: string): Generator<string> {
  for (let start = 0; start < text.length; ) {
    let end = start + terminalLimits.largestWrite
    if ((text.codePointAt(end - 1) ?? 0) > 0xffff) end--
    yield text.slice(start, end)
    start = end
  }
}
