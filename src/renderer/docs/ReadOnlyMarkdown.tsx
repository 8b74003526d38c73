import { type MouseEvent, useLayoutEffect, useRef } from 'react'
import type { Bridge } from '../../../bridge/page'
import { validateExternalUrl } from '../../lib/base/text/webAddress'
import { parseMarkdownBlocks } from '../../lib/docs/markdown/parseMarkdownBlocks'
import { hydrateReadOnly } from './editor/blocks/hydrateBlocks'
import { drawBlocks } from './editor/roundTrip/drawMarkdown'
import { hydrateDocImages } from './editor/roundTrip/hydrateDocImages'
import { makeReadOnly } from './export/readOnly'
import './editor/prose.css'

interface ReadOnlyMarkdownProps {
  content: string
  documentPath: string
  bridge: Pick<Bridge, 'readDocImage' | 'openExternal'>
  className: string
}

/** Markdown as the editor draws it, to be looked at: a slide, or a document that can't be edited. */
export function ReadOnlyMarkdown({ content, documentPath, bridge, className }: ReadOnlyMarkdownProps) {
  const root = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const shown = root.current!
    shown.replaceChildren(drawBlocks(parseMarkdownBlocks(content).filter(({ type }) => type !== 'comment')))
    hydrateReadOnly(shown)
    makeReadOnly(shown)
    void hydrateDocImages(shown, documentPath, bridge.readDocImage)
  }, [content, documentPath, bridge])

  /** The page itself never goes anywhere. */
  function followLink(event: MouseEvent) {
    const link = (event.target as Element).closest('a, area')
    if (!link) return
    event.preventDefault()
    const address = validateExternalUrl(link.getAttribute('href'))
    if (address) void bridge.openExternal(address)
  }

  // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the click comes from a link in it
  return <div ref={root} className={`docs-prose ${className}`} onClick={followLink} />
}
