import { blockAt, FIELD, lineAt, rangeBefore, rangeIn, settleLine } from './caret'

/** What was typed after "/", and where on the screen a menu for it belongs. */
export interface SlashAnchor {
  query: string
  left: number
  top: number
  caretTop: number
}

export function slashQueryAtCaret(root: HTMLElement): SlashAnchor | undefined {
  const caret = rangeIn(root)
  const line = caret?.collapsed && lineAt(root, caret.startContainer)
  if (!line || line.matches(`${FIELD}, pre`)) return
  const query = /(?:^|\s)\/([\w-]*)$/.exec(rangeBefore(caret, line).toString())?.[1]
  if (query === undefined) return
  const { left, top, bottom } =
    Array.from(caret.getClientRects()).at(-1) ?? blockAt(root, line)!.getBoundingClientRect()
  return { query, left, top: bottom, caretTop: top }
}

export function deleteSlashQuery(root: HTMLElement, query: string): void {
  const { startContainer: text, startOffset: end = 0 } = rangeIn(root) ?? {}
  const length = query.length + 1
  if (!(text instanceof Text) || end < length) return
  text.deleteData(end - length, length)
  settleLine(text.parentElement!)
}
