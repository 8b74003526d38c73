/** Marks inside a line: code, struck text and links. */
import { validateExternalUrl } from '../../../../lib/base/text/webAddress'
import { linkTarget } from '../../../../lib/docs/markdown/typedText'
import type { TextQuestion } from '../controls/TextPrompt'
import type { Surface } from '../surface'
import { caretAfter, element, elementAt, lineAt, rangeIn, settleLine } from './caret'

const LINK_QUESTION: TextQuestion = {
  title: 'Add a link',
  label: 'Link address',
  placeholder: 'https://',
  action: 'Add link',
  defectOf: address =>
    validateExternalUrl(address)
      ? undefined
      : 'Enter a whole address that begins with https://, http:// or mailto:',
}

/** The change to make, if a closing mark has just been typed. */
export function autoformatInlineCode(caret: Range): (() => void) | undefined {
  return autoformat(caret, /`([^`]+)`$/, words => {
    const code = element('code', words)
    code.dataset.mdInline = ''
    return code
  })
}

export const autoformatStrikethrough = (caret: Range) =>
  autoformat(caret, /~~([^~]+)~~$/, words => element('del', words))

function autoformat(caret: Range, pattern: RegExp, mark: (words: string) => Element) {
  const { startContainer: text, startOffset: end } = caret
  if (!caret.collapsed || !(text instanceof Text) || text.parentElement?.closest('code, pre')) return
  const match = pattern.exec(text.data.slice(0, end))
  if (!match) return
  return () => {
    const typed = caret.cloneRange()
    typed.setStart(text, match.index)
    typed.deleteContents()
    insertInline(typed, mark(match[1]!))
  }
}

/** The mark that the caret has been put behind. The browser would go on writing inside it. */
export function markBefore({ startContainer: node, startOffset: offset }: Range): Element | undefined {
  const before = node instanceof Text ? offset === 0 && node.previousSibling : node.childNodes[offset - 1]
  return before instanceof Element && before.matches('code[data-md-inline], del, a') ? before : undefined
}

export function insertInline(at: Range, node: ChildNode | DocumentFragment): void {
  const last = node instanceof DocumentFragment ? node.lastChild : node
  at.insertNode(node)
  if (last) caretAfter(last)
}

export function canBecomeLink(root: HTMLElement, range: Range): boolean {
  const line = lineAt(root, range.startContainer)
  return (
    !range.collapsed &&
    Boolean(line?.isContentEditable) &&
    line === lineAt(root, range.endContainer) &&
    !elementAt(range.startContainer).closest('a, pre') &&
    !range.cloneContents().querySelector('a')
  )
}

export async function promptForLink(surface: Surface): Promise<boolean> {
  const range = rangeIn(surface.root)?.cloneRange()
  if (!range || !canBecomeLink(surface.root, range)) return false
  const address = (await surface.host.askForText(LINK_QUESTION))?.trim()
  // The document may have been replaced while the question was open.
  if (!canBecomeLink(surface.root, range)) return false
  const isLink = address !== undefined && validateExternalUrl(address) !== null
  if (isLink) surface.edit(() => makeLink(range, address))
  else
    getSelection()?.setBaseAndExtent(
      range.startContainer,
      range.startOffset,
      range.endContainer,
      range.endOffset,
    )
  return isLink
}

/** Links the selected words or, without any, the address. */
export function makeLink(range: Range, address: string): void {
  const link = element('a', range.collapsed ? address : range.extractContents())
  for (const inner of link.querySelectorAll('a')) inner.replaceWith(...inner.childNodes)
  link.setAttribute('href', linkTarget(address))
  range.insertNode(link)
  settleLine(link.parentElement!)
  caretAfter(link)
}
