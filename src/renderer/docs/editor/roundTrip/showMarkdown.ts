import { drawMarkdown } from './drawMarkdown'
import { currentCache } from './editWatch'
import { serializeBlock } from './elementToMarkdown'

/**
 * Makes a root show a text. The blocks at the beginning and the end that say the same already stay, so an undo or a
 * change from outside neither moves the view nor restarts what runs in them.
 */
export function showMarkdown(root: HTMLElement, markdown: string): void {
  const cache = currentCache(root)
  const shown = Array.from(root.childNodes)
  const drawn = drawMarkdown(markdown)
  const isSame = (old: Node | undefined, fresh: Node | null) => {
    if (!old || old.nodeName !== fresh?.nodeName) return false
    const [one, other] = [serializeBlock(old, cache), serializeBlock(fresh)]
    return one.text === other.text && one.blanks === other.blanks
  }
  let start = 0
  let end = shown.length
  for (; isSame(shown[start], drawn.firstChild); start++) drawn.firstChild!.remove()
  for (; end > start && isSame(shown[end - 1], drawn.lastChild); end--) drawn.lastChild!.remove()
  for (const node of shown.slice(start, end)) node.remove()
  root.insertBefore(drawn, shown[end] ?? null)

  root.dataset.mdTrailingNewline = String(markdown.match(/\s*$/)![0].split('\n').length - 1)
}
