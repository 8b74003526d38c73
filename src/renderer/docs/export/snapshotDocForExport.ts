/**
 * The document as the person sees it, made to stand without the application: a copy of the editor's elements, into
 * which sizes, fonts and layouts are baked. The editor itself is only read.
 */
import { encodeWidgetsForExport } from '../editor/blocks/widgets/exportWidgets'
import { dropLocalAddresses } from '../editor/roundTrip/sanitize'
import { bakeFlexRows, bakeProgressCards, bakeStatCards, bakeWideTables } from './bakeLayout'
import { bakeSvgs } from './bakeSvgs'
import { pairWithCopy } from './pairs'
import { makeReadOnly } from './readOnly'

const NOT_FOR_READERS = 'pre[data-md-comment], pre[data-md-frontmatter], [data-md-block-kind]'
/**
 * These carry sources: pictures a second time, words that the person has deleted, and folder names of their computer.
 */
const EDITOR_ATTRIBUTE = /^data-(?:md-(?:.*raw|table|rendered|src|href)|in-reach|near)$/

/** `rasterize` is for targets that know neither SVG nor flexible layout: they get pictures and tables. */
export async function snapshotDocForExport(root: HTMLElement, { rasterize = true } = {}): Promise<string> {
  const { copy, pairs } = pairWithCopy(root)
  encodeWidgetsForExport(root, copy)
  for (const hidden of copy.querySelectorAll(NOT_FOR_READERS)) hidden.remove()
  makeReadOnly(copy)
  // The editor keeps an empty line at its end for the caret, which on paper may begin a page.
  if (copy.lastElementChild?.innerHTML === '<br>') copy.lastElementChild.remove()

  // All is read from the editor before the first wait, during which the person may go on typing.
  const pictures = bakeSvgs(pairs, rasterize)
  bakeFlexRows(pairs, rasterize)
  if (!rasterize) bakeWideTables(pairs)
  bakeStatCards(pairs)
  bakeProgressCards(pairs)
  await pictures

  dropLocalAddresses(copy)
  for (const element of copy.querySelectorAll('*'))
    for (const name of element.getAttributeNames())
      if (EDITOR_ATTRIBUTE.test(name)) element.removeAttribute(name)
  return copy.innerHTML
}
