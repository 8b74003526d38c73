import { ListTree } from 'lucide-react'
import { type RefObject, useDeferredValue, useMemo, useState } from 'react'
import { inlineMdToHtml } from '../../../lib/docs/markdown/inlineHtml'
import { inlineHtmlToText } from '../../../lib/docs/markdown/markup'
import { parseMarkdownBlocks } from '../../../lib/docs/markdown/parseMarkdownBlocks'
import { IconButton, Popover } from '../../ui'

export interface DocumentOutlineProps {
  markdown: string
  /** Holds the document as it is drawn. */
  scrollerRef: RefObject<HTMLElement | null>
}

export function DocumentOutline({ markdown, scrollerRef }: DocumentOutlineProps) {
  const [isOpen, setOpen] = useState(false)
  const settled = useDeferredValue(markdown)
  const headings = useMemo(
    () => parseMarkdownBlocks(settled).filter(({ type }) => /^h\d$/.test(type)),
    [settled],
  )
  if (headings.length < 2) return null

  function goTo(index: number): void {
    // Headings inside a block of HTML aren't listed, and don't count.
    const drawn = scrollerRef.current?.querySelectorAll('[role="textbox"] > :is(h1, h2, h3, h4, h5, h6)')
    drawn?.[index]?.scrollIntoView({ behavior: 'smooth', block: 'start' })
    setOpen(false)
  }

  return (
    <Popover
      label="Headings"
      className="files-outline"
      open={isOpen}
      onOpenChange={setOpen}
      trigger={<IconButton size="small" title="Outline" label="Document outline" icon={<ListTree />} />}
    >
      {headings.map(({ id, type, text }, index) => (
        <button
          key={id}
          type="button"
          style={{ textIndent: 12 * (Number(type[1]) - 1) }}
          onClick={() => goTo(index)}
        >
          {inlineHtmlToText(inlineMdToHtml(text)).trim() || 'Untitled'}
        </button>
      ))}
    </Popover>
  )
}
