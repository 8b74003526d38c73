import { rangeIn } from './caret'

/**
 * Where the browser types or deletes, it writes anew the white space around, with a plain blank for a line feed: a wrapped
 * paragraph would lose its lines. This puts them back right after its next change.
 */
export function keepLineFeeds(root: HTMLElement, { startContainer, startOffset }: Range): void {
  keepIn(root, startContainer, startOffset)
  // At the start of a mark, the browser goes on in the text before it.
  const mark = startOffset === 0 && startContainer instanceof Text && startContainer.parentElement
  const above = mark && mark.firstChild === startContainer && mark.previousSibling
  if (above instanceof Text) keepIn(root, above, above.length)
}

function keepIn(root: HTMLElement, text: Node, start: number): void {
  if (!(text instanceof Text) || !text.data.includes('\n')) return
  const before = text.data

  function restore(): void {
    const caret = rangeIn(root)
    if (!(text instanceof Text) || caret?.startContainer !== text) return
    const end = caret.startOffset
    const grown = text.length - before.length
    const around: [at: number, step: 1 | -1, moved: number][] = [
      [Math.min(start, end) - 1, -1, 0],
      [end, 1, grown],
    ]
    const blanks = around.flatMap(([from, step, moved]) => {
      const places = []
      for (let at = from; /[ \u00a0]/.test(text.data.charAt(at)); at += step)
        places.push({ at, was: before[at - moved] })
      return places
    })
    if (!blanks.some(({ was }) => was === '\n')) return
    // A plain blank beside a line feed takes no room, and the next letter would take its place.
    for (const { at, was } of blanks) text.replaceData(at, 1, was === '\n' ? was : '\u00a0')
    getSelection()?.collapse(text, end)
  }
  root.addEventListener('input', restore, { once: true, capture: true })
}
