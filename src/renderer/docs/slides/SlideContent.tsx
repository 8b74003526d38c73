import { useLayoutEffect, useRef } from 'react'
import { parseMarkdownBlocks } from '../../../lib/docs/markdown/parseMarkdownBlocks'
import { hydrateReadOnly } from '../editor/blocks/hydrateBlocks'
import { drawBlocks } from '../editor/roundTrip/drawMarkdown'
import { hydrateDocImages, type PictureReader } from '../editor/roundTrip/hydrateDocImages'
import { makeReadOnly } from '../export/readOnly'
import '../editor/prose.css'

interface SlideContentProps {
  /** One slide's markdown. */
  content: string
  documentPath: string
  readPicture: PictureReader
}

export function SlideContent({ content, documentPath, readPicture }: SlideContentProps) {
  const root = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const slide = root.current!
    slide.replaceChildren(drawBlocks(parseMarkdownBlocks(content).filter(({ type }) => type !== 'comment')))
    hydrateReadOnly(slide)
    makeReadOnly(slide)
    void hydrateDocImages(slide, documentPath, readPicture)
  }, [content, documentPath, readPicture])
  return <div ref={root} className="docs-prose docs-slide" />
}
