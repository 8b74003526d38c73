import { useLayoutEffect, useRef } from 'react'
import { MarkdownText } from '../../chat/markdown/MarkdownText'

const CHARACTERS_PER_SECOND = 90
const UNTYPED = 'orb-untyped'

/**
 * Types a line out. All of it is laid out from the start and the rest is only painted clear, so no word jumps to the
 * next row, no half of a markdown mark shows, and a screen reader hears the line once.
 */
export function TypedLine({
  text,
  isTyping,
  onTyped,
}: {
  text: string
  isTyping: boolean
  onTyped: () => void
}) {
  const line = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    if (!isTyping) return
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) return onTyped()
    const startedAt = performance.now()
    let frame = 0
    function type(): void {
      const typed = Math.floor(((performance.now() - startedAt) * CHARACTERS_PER_SECOND) / 1000)
      const rest = line.current && textAfter(line.current, typed)
      if (rest) {
        CSS.highlights.set(UNTYPED, new Highlight(rest))
        frame = requestAnimationFrame(type)
      } else onTyped()
    }
    type()
    return () => {
      cancelAnimationFrame(frame)
      CSS.highlights.delete(UNTYPED)
    }
  }, [isTyping, onTyped])

  return (
    <div ref={line} className="orb-stage-line">
      <MarkdownText text={text} />
    </div>
  )
}

function textAfter(element: Element, characters: number): Range | undefined {
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  let left = characters
  for (let node = texts.nextNode(); node instanceof Text; node = texts.nextNode()) {
    if (left < node.length) {
      const range = new Range()
      range.selectNodeContents(element)
      range.setStart(node, left)
      return range
    }
    left -= node.length
  }
  return undefined
}
