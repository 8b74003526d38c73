import type { Surface } from '../surface'
import { caretAfter, element, lineAt, rangeIn } from './caret'

/** Its bytes go into the document as a data address, so the file stays whole wherever it is moved. */
export function insertPictureFile(surface: Surface, range: Range, file: File): void {
  const reader = new FileReader()
  reader.onload = () => {
    const line = lineAt(surface.root, range.endContainer)
    if (!surface.root.isConnected || line?.matches('pre, [data-md-block-prompt]')) return
    const alt = file.name.replace(/\.\w+$|[[\]]/g, '')
    surface.edit(() => insertImageAt(surface.root, range, String(reader.result), alt))
  }
  reader.readAsDataURL(file)
}

/** The caret follows only if the person hasn't moved on meanwhile. */
export function insertImageAt(root: HTMLElement, range: Range, address: string, alt: string): void {
  const picture = Object.assign(element('img'), { src: address, alt, contentEditable: 'false' })
  picture.dataset.mdImage = ''
  const live = root.contains(document.activeElement) ? rangeIn(root) : undefined
  const isStillThere =
    live?.compareBoundaryPoints(Range.START_TO_START, range) === 0 &&
    live.compareBoundaryPoints(Range.END_TO_END, range) === 0
  const end = range.cloneRange()
  end.collapse(false)
  end.insertNode(picture)
  if (isStillThere) caretAfter(picture)
}
