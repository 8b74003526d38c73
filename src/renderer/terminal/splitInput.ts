import { terminalLimits } from '../../lib/terminal/limits'

/** Splits a long paste into pieces that the main process accepts, never inside a character. */
export function* splitInput(text: string): Generator<string> {
  for (let start = 0; start < text.length; ) {
    let end = start + terminalLimits.largestWrite
    if ((text.codePointAt(end - 1) ?? 0) > 0xffff) end--
    yield text.slice(start, end)
    start = end
  }
}
